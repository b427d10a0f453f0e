import { isBrowser } from './current-platform';
import { askHost } from './host-requests';

/** The spell checker that marks words in text fields, one for all windows. */
export interface SpellingBridge {
  /** Codes such as "de" or "en-GB". */
  availableLanguages(): Promise<readonly string[]>;
  /** Those among them whose dictionaries are there. Chromium fetches others from its maker. */
  presentLanguages(): Promise<readonly string[]>;
  /** With an empty text nothing is checked. */
  checkLanguage(language: string): Promise<void>;
  learnWord(word: string): Promise<void>;
  unlearnWord(word: string): Promise<void>;
}

const hostSpelling: SpellingBridge = {
  availableLanguages: () => askHost('spelling:languages'),
  presentLanguages: () => askHost('spelling:present-languages'),
  checkLanguage: language => askHost('spelling:check-language', language),
  learnWord: word => askHost('spelling:learn-word', word),
  unlearnWord: word => askHost('spelling:unlearn-word', word),
};

/** A browser checks texts as its own settings say. */
export const spellingBridge: SpellingBridge | null = isBrowser() ? null : hostSpelling;
