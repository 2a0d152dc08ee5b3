import { GOOGLE_CLIENT_ID, GOOGLE_CLIENT_SECRET } from '../../shared/googleClient.ts';
import { isInstalled } from '../app/build.ts';

/** What cloud sync is built with. */
export interface CloudSetup {
  clientId: string;
  clientSecret: string;
  /** The base of a server that stands in for both of Google's services. */
  googleUrl?: string;
  idleSyncMs?: number;
  timeoutMs?: number;
}

/** An installed copy takes no other servers: whoever can set its environment could read the books. */
export function cloudSetup(env = process.env, installed = isInstalled): CloudSetup {
  const { MARROWLEAF_GOOGLE_CLIENT_ID: id, MARROWLEAF_GOOGLE_CLIENT_SECRET: secret } = env;
  const own = { clientId: GOOGLE_CLIENT_ID, clientSecret: GOOGLE_CLIENT_SECRET };
  if (installed) return own;
  return {
    clientId: id || own.clientId,
    clientSecret: secret || own.clientSecret,
    googleUrl: env.MARROWLEAF_GOOGLE_URL || undefined,
    idleSyncMs: Number(env.MARROWLEAF_CLOUD_IDLE_MS) || undefined,
    timeoutMs: Number(env.MARROWLEAF_CLOUD_TIMEOUT_MS) || undefined,
  };
}
