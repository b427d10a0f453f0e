import { tellService } from './ask-service';

/** Holds the tokens of whoever has signed out here, until the service knows. */
const KEY = 'quenby.signedOut';
const PATIENCE_MS = 5000;

/** Ends the sessions also when there is no connection now: the next page tells the service. */
export async function endSessionsOf(tokens: readonly string[], body: string): Promise<void> {
  store([...new Set([...waiting(), ...tokens])]);
  await deliverSignOut(body);
}

/** Before anybody signs in: until it is told, the service lets the next person in as the one who has left. */
export async function deliverSignOut(body = '{}'): Promise<void> {
  for (const token of waiting()) {
    const options = { method: 'POST', body, signal: AbortSignal.timeout(PATIENCE_MS) };
    try {
      const { status } = await tellService('/v1/auth/logout', options, token);
      if (status < 500) store(waiting().filter(each => each !== token));
    } catch (error) {
      console.warn('[session] token revoke failed:', error);
    }
  }
}

function waiting(): readonly string[] {
  return JSON.parse(localStorage.getItem(KEY) ?? '[]');
}

function store(tokens: readonly string[]): void {
  if (tokens.length > 0) localStorage.setItem(KEY, JSON.stringify(tokens));
  else localStorage.removeItem(KEY);
}
