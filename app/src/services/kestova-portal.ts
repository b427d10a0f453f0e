import { PORTAL_ORIGINS } from '../config/service-addresses';
import { resolveEnv } from '../config/service-root';

/** The page of the hosted service on which people manage mailboxes. */
export function portalEmailURL(env = resolveEnv()): string {
  return `${PORTAL_ORIGINS[env === 'production' ? env : 'staging']}/portal/mail`;
}
