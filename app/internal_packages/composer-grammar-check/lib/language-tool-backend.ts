/*
 * Posts a draft's text to the grammar endpoint of the identity server and turns the answer into
 * flat issues. A check first reads the settings anew, then sends the text, drops the spelling
 * matches and maps the others with `errorFrom`. Failures pass through `explained`, which swaps
 * some status codes for errors with a readable message. A 404 or 501 is also remembered in the
 * instance, so that callers can ask `isAvailable` before they try again.
 */
import { APIError, QuenbyAPIRequest, type GrammarIssue } from 'quenby-exports';
import { checkedLanguage, disabledRules, saveDisabledRules } from './grammar-settings';

/** Something that the service has found in a text, with all that it says of it. */
export interface GrammarError extends GrammarIssue {
  readonly ruleDescription: string;
  readonly categoryName: string;
  readonly issueType: string;
  readonly sentence: string;
  readonly contextText: string;
  /**
   * Counts from the start of `contextText`, whereas `offset` counts from the start of the checked
   * text.
   */
  readonly contextOffset: number;
  readonly contextLength: number;
}

/** As LanguageTool answers. */
interface CheckAnswer {
  readonly matches: readonly Match[];
}

interface Match {
  readonly offset: number;
  readonly length: number;
  readonly message: string;
  readonly shortMessage?: string;
  readonly replacements: readonly { readonly value: string }[];
  readonly rule: {
    readonly id: string;
    readonly description: string;
    readonly issueType: string;
    readonly category: { readonly id: string; readonly name: string };
  };
  readonly sentence: string;
  readonly context: { readonly text: string; readonly offset: number; readonly length: number };
}

/** The service has no grammar check at all. */
export class GrammarUnavailableError extends Error {
  override readonly name = 'GrammarUnavailableError';

  constructor(message = 'Grammar checking is not available') {
    super(message);
  }
}

/** The editor underlines these itself. */
const SPELLING = 'TYPOS';

/** Has the hosted service check texts, as long as it can. */
export class LanguageToolBackend {
  readonly name = 'LanguageTool';
  language = 'auto';
  disabledRules: string[] = [];
  /**
   * Set by a 404 or 501 and never set back, so it lasts as long as this instance.
   */
  private isMissing = false;

  constructor() {
    this.refreshConfig();
  }

  refreshConfig(): void {
    this.language = checkedLanguage();
    this.disabledRules = disabledRules();
  }

  addDisabledRule(ruleId: string): void {
    // Other windows may have added some too.
    this.refreshConfig();
    // A rule that is listed already is not added twice, and the setting is not written again.
    if (this.disabledRules.includes(ruleId)) return;
    this.disabledRules.push(ruleId);
    saveDisabledRules(this.disabledRules);
  }

  isAvailable(): boolean {
    return !this.isMissing;
  }

  /** @param messageId the draft's `headerMessageId` */
  async check(text: string, messageId: string, language?: string): Promise<GrammarError[]> {
    this.refreshConfig();
    // Only a missing language falls back to the setting: with `??`, an empty string would be sent
    // as it is.
    const body = { messageId, text, language: language ?? this.language };
    try {
      const { matches } = await QuenbyAPIRequest.makeRequest<CheckAnswer>({
        server: 'identity',
        method: 'POST',
        path: '/api/grammar/check',
        body,
      });
      // Still inside the `try`: an answer without `matches` fails here and goes through
      // `explained` too, which hands that error on unchanged.
      return matches.filter(({ rule }) => rule.category.id !== SPELLING).map(errorFrom);
    } catch (error) {
      throw this.explained(error);
    }
  }

  private explained(error: unknown): unknown {
    // For anything but an `APIError` this is `false`, which equals no case, so `default` returns
    // the error as it came.
    switch (error instanceof APIError && error.statusCode) {
      case 404:
      case 501:
        this.isMissing = true;
        return new GrammarUnavailableError();
      case 429:
        return new Error('Grammar check rate limit reached, please try again shortly.');
      case 502:
        return new Error('Grammar check service is temporarily unavailable.');
      default:
        return error;
    }
  }
}

/**
 * `match` is what remains once the nested parts are taken out. Their fields get flat names, and a
 * missing `shortMessage` becomes an empty string.
 */
function errorFrom({ rule, context, replacements, ...match }: Match): GrammarError {
  return {
    offset: match.offset,
    length: match.length,
    message: match.message,
    shortMessage: match.shortMessage ?? '',
    replacements: replacements.map(({ value }) => value),
    ruleId: rule.id,
    ruleDescription: rule.description,
    category: rule.category.id,
    categoryName: rule.category.name,
    issueType: rule.issueType,
    sentence: match.sentence,
    contextText: context.text,
    contextOffset: context.offset,
    contextLength: context.length,
  };
}
