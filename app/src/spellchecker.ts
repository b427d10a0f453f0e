import { appBoot } from './platform/app-boot';
import { askHost } from './platform/host-requests';
import { spellingBridge, type SpellingBridge } from './platform/spelling-bridge';
import { readTextFile } from './platform/text-files';

const LANGUAGE_SETTING = 'core.composing.spellcheckDefaultLanguage';
/** Dictionaries are large, and nobody writes in the first moments of a window. */
const START_AFTER_MS = 5000;

/** Keeps the spell checker on the person's language, with the words that they have taught it. */
export class SpellcheckerService {
  constructor(private readonly spelling: SpellingBridge | null = spellingBridge) {
    if (spelling) setTimeout(() => void this.start(spelling), START_AFTER_MS);
  }

  learnWord(word: string): void {
    this.spelling?.learnWord(word).catch(AppEnv.reportError);
  }

  unlearnWord(word: string): void {
    this.spelling?.unlearnWord(word).catch(AppEnv.reportError);
  }

  private async start(spelling: SpellingBridge) {
    await takeOverFormerWords(spelling, `${AppEnv.getConfigDirPath()}/custom-dict.json`);
    AppEnv.config.observe(LANGUAGE_SETTING, async chosen => {
      // Nothing is fetched from strangers unless the person has asked for the language.
      const language = chosen
        ? offeredLanguage(chosen, await spelling.availableLanguages())
        : offeredLanguage(systemLanguage(), await spelling.presentLanguages());
      // Better the present language than none.
      if (chosen && language === undefined) return;
      spelling.checkLanguage(language ?? '').catch(AppEnv.reportError);
    });
  }
}

const systemLanguage = () => appBoot().languages.systemLocale || 'en-US';

/** The language itself, or else the one that it is a regional form of. */
export function offeredLanguage(wanted: string, offered: readonly string[]): string | undefined {
  return [wanted, wanted.split('-')[0]!].find(language => offered.includes(language));
}

/** Older versions kept them in a file of their own, which goes when they have been learned. */
async function takeOverFormerWords(spelling: SpellingBridge, path: string) {
  try {
    const words = Object.keys(JSON.parse(await readTextFile(path)));
    for (const word of words) await spelling.learnWord(word);
    await askHost('files:remove', path);
  } catch (error) {
    if ((error as { code?: string }).code !== 'ENOENT') AppEnv.reportError(error);
  }
}

export const Spellchecker = new SpellcheckerService();
