import packageJson from '../../../package.json' with { type: 'json' };
import type { UpdateServerId } from '../../shared/update/types.ts';

// Packaging writes these values into the `package.json` of the installed copy.
const { updateBuckets, updatePublisher } = packageJson as {
  updateBuckets?: Partial<Record<UpdateServerId, string>>;
  updatePublisher?: string;
};

/** Whether this copy was packed to be installed. */
export const isInstalled = 'googleClient' in packageJson;
/** The public buckets that releases lie in. Without them there is nothing to update from. */
export const UPDATE_BUCKETS = { eu: updateBuckets?.eu ?? '', us: updateBuckets?.us ?? '' };
/** Whose signature an update must carry; empty for a build that is not signed. */
export const UPDATE_PUBLISHER = updatePublisher ?? '';
