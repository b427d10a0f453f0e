import { PORTAL_ORIGINS } from '../config/service-addresses';
import { resolveEnv } from '../config/service-root';

/** Where people sign in to the hosted service. */
export function portalOrigin(env = resolveEnv()): string {
  return PORTAL_ORIGINS[env === 'production' ? env : 'staging'];
}

/** Its page on which people manage mailboxes. */
export function portalEmailURL(env = resolveEnv()): string {
  return `${portalOrigin(env)}/portal/mail`;
}

/** Its page for the password of one mailbox. */
export function portalMailboxURL(mailboxId: string, env = resolveEnv()): string {
  return `${portalOrigin(env)}/portal/mailbox?id=${encodeURIComponent(mailboxId)}`;
}

/** Its page for passwords and sessions. */
export function portalSecurityURL(env = resolveEnv()): string {
  return `${portalOrigin(env)}/portal/security`;
}
