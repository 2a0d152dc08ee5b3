import { APP_NAME } from '../../shared/brand.ts';
import type { OpenElsewhereInfo } from '../../shared/cloud/types.ts';
import { Icon } from '../kit/Icon.tsx';
import { timeAgo } from '../kit/timeAgo.ts';

interface OpenElsewhereBannerProps {
  info: OpenElsewhereInfo | null;
  onClose: () => void;
}

/** Above the book: another computer has it open, too. */
export function OpenElsewhereBanner({ info, onClose }: OpenElsewhereBannerProps) {
  if (!info) return null;
  return (
    <div className="banner" role="status">
      <Icon name="cloudLock" />
      <p>
        <b>This book is also open on {info.device}</b> (last active {timeAgo(info.lastActive)}). Changes on both
        computers sync; if the same chapter is changed on both, {APP_NAME} asks which version to keep.
      </p>
      <button type="button" className="btn small" onClick={onClose}>
        OK
      </button>
    </div>
  );
}
