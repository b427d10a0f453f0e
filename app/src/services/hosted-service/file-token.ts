import { askService } from './ask-service';
import { identityOfPage } from './stored-identity';

interface FileToken {
  readonly token: string;
  /** In milliseconds since 1970. */
  readonly expiresAt: number;
}

const RENEW_MARGIN_MS = 10 * 60 * 1000;
const RETRY_MS = 60 * 1000;
const SHORTEST_WAIT_MS = 1000;
const USUAL_LIFE_S = 3600;

/** Timers stand still while a computer sleeps: a longer one would be late by all that time. */
const LONGEST_TIMER_MS = 60 * 1000;

let current: FileToken | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Lets the page read attachments from the hosted service, and renews this in time. Their addresses stand
 * in messages and open tabs, where the person's own token must never get.
 */
export async function refreshFileToken(): Promise<void> {
  if (!identityOfPage()) return;
  try {
    const response = await askService('/v1/auth/file-token');
    // The page is about to load again.
    if (response.status === 401) return;
    if (!response.ok) throw new Error(`file-token: HTTP ${response.status}`);
    const { token, expiresAt, expiresIn } = await response.json();
    const life = (expiresIn || USUAL_LIFE_S) * 1000;
    current = { token, expiresAt: Date.parse(expiresAt) || Date.now() + life };
    refreshAt(current.expiresAt - RENEW_MARGIN_MS);
  } catch (error) {
    console.warn('[file-token] refresh failed:', (error as Error).message);
    refreshAt(Date.now() + RETRY_MS);
  }
}

/** Null when there is none, or its time is over. */
export function currentFileToken(): string | null {
  return current && current.expiresAt > Date.now() ? current.token : null;
}

function refreshAt(moment: number) {
  const due = Math.max(moment, Date.now() + SHORTEST_WAIT_MS);
  const wait = () => {
    clearTimeout(timer);
    const left = due - Date.now();
    if (left <= 0) void refreshFileToken();
    else timer = setTimeout(wait, Math.min(left, LONGEST_TIMER_MS));
  };
  wait();
}
