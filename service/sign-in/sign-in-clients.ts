import { DESKTOP_CLIENT_ID, WEB_CLIENT_ID } from '../../app/src/config/service-addresses';

export type SignInClient = 'web' | 'desktop';

/** The program with that id. */
export function clientWithId(id: string | null): SignInClient | undefined {
  if (id === WEB_CLIENT_ID) return 'web';
  return id === DESKTOP_CLIENT_ID ? 'desktop' : undefined;
}

/** Anywhere else, a stranger's page could receive the code. */
export function isOwnAddress(client: SignInClient, redirectUri: string, site: string): boolean {
  if (client === 'web') return redirectUri === `${site}/auth/callback`;
  return /^http:\/\/127\.0\.0\.1:\d{1,5}\/callback$/.test(redirectUri);
}
