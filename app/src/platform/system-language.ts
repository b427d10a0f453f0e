import { hostOfWindow } from './current-platform';

/**
 * The language of the person's desktop: for dates, numbers and the order of names. The interface may
 * have another one, and Chromium itself often speaks English only.
 */
export const systemLanguage: string =
  hostOfWindow()?.boot.systemLocale || globalThis.navigator?.language || 'en-US';
