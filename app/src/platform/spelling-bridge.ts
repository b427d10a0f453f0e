/** The spell checker that marks words in text fields, one for all windows. */
export interface SpellingBridge {
  /** Codes such as "de" or "en-GB". */
  availableLanguages(): Promise<readonly string[]>;
  checkLanguage(language: string): void;
  learnWord(word: string): Promise<void>;
  unlearnWord(word: string): Promise<void>;
}

/** Chromium cannot be told yet. What would be lost without it must therefore stay where it is. */
export const spellingBridge: SpellingBridge | null = null;
