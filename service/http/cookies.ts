import type { IncomingMessage } from 'node:http';

export function cookieOf({ headers }: IncomingMessage, name: string): string | undefined {
  const cookies = (headers.cookie ?? '').split(';').map(cookie => cookie.trim().split('='));
  return cookies.find(([each]) => each === name)?.[1] || undefined;
}
