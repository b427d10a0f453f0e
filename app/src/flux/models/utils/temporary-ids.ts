/** Ids for what the client makes before the sync engine knows it. */

export function generateTempId(): string {
  return `local-${randomDigits()}`;
}

/** Names an inline attachment inside its message. */
export function generateContentId(): string {
  return `mcid-${randomDigits()}`;
}

export function isTempId(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith('local-');
}

function randomDigits(): string {
  return `${fourDigits()}${fourDigits()}-${fourDigits()}`;
}

function fourDigits(): string {
  return Math.floor(Math.random() * 0x10000)
    .toString(16)
    .padStart(4, '0');
}
