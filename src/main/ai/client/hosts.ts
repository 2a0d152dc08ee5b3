import type { DetectorId, ProviderId } from '../../../shared/ai/types.ts';
import { runFolder } from '../../settings/paths.ts';

export type Host = ProviderId | DetectorId | 'copyleaks-login';

/** Where each service is reached. No other module names a host of theirs. */
const HOSTS: Record<Host, string> = {
  anthropic: 'https://api.anthropic.com',
  openai: 'https://api.openai.com',
  google: 'https://generativelanguage.googleapis.com',
  xai: 'https://api.x.ai',
  openrouter: 'https://openrouter.ai',
  deepseek: 'https://api.deepseek.com',
  pangram: 'https://text.external-api.pangram.com',
  originality: 'https://api.originality.ai',
  gptzero: 'https://api.gptzero.me',
  copyleaks: 'https://api.copyleaks.com',
  'copyleaks-login': 'https://id.copyleaks.com',
};

/**
 * The address that a service's paths begin with. In an automated run, `MARROWLEAF_AI_HOSTS` puts other servers in place
 * of some: `{"openai":"http://127.0.0.1:4101"}`. The writer's own program takes none, since they would get keys and text.
 */
export function hostOf(service: Host): string {
  const others = runFolder() && process.env.MARROWLEAF_AI_HOSTS;
  return (others && JSON.parse(others)[service]) || HOSTS[service];
}
