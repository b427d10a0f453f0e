/** More places than anybody walks through. */
export const MAX_MATCHES = 999;

/** A single letter is everywhere. */
export const CHAR_THRESHOLD = 2;
