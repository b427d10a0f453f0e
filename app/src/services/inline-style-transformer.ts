import { userAgentStylesheet } from '../chrome-user-agent-stylesheet-string';
import { ipcBridge } from '../platform/ipc';
import { RegExpUtils } from '../regexp-utils';
import { withoutStyleSheets } from '../utils/style-sheets';
import { contentKey } from './content-key';

interface StyledHTML {
  readonly html: string;
  /** Tells which question an answer belongs to. */
  readonly key: string;
}

interface Request {
  readonly answer: Promise<string>;
  readonly resolve: (html: string) => void;
}

const LIMIT_MS = 5000;

/** A style sheet that is hidden from ancient browsers in a comment, as long as it names no address. */
const COMMENTED_STYLESHEET = /<style[^>]*>[\n\r \t]*<!--([^</]*)-->[\n\r \t]*<\/style/g;

/**
 * Moves the rules of style sheets into the elements that they style, with the help of the main process.
 * What is quoted or pasted into a draft keeps its look that way, and other mail programs show it too.
 */
class InlineStyleTransformerClass {
  private readonly pending = new Map<string, Request>();

  constructor() {
    ipcBridge.on('inline-styles-result', (_event, answer: StyledHTML) => this.complete(answer));
  }

  /** Callers who ask for the same text at the same time share one request. */
  async run(html: string): Promise<string> {
    if (!this.requiresProcessing(html)) return html;
    const key = await contentKey(html);
    return (this.pending.get(key) ?? this.request(html, key)).answer;
  }

  /** The window stands still until the main process has answered. */
  runSync(html: string): string {
    if (!this.requiresProcessing(html)) return html;
    return ipcBridge.sendSync('inline-style-parse', { html: this.prepared(html), key: '' });
  }

  private request(html: string, key: string): Request {
    let resolve!: Request['resolve'];
    const answer = new Promise<string>(settle => (resolve = settle));
    const request: Request = { answer, resolve };
    this.pending.set(key, request);

    ipcBridge.send('inline-style-parse', { html: this.prepared(html), key });
    setTimeout(() => {
      // The same text may have been asked for again since.
      if (this.pending.get(key) === request) {
        this.complete({ key, html: withoutStyleSheets(html) });
      }
    }, LIMIT_MS);
    return request;
  }

  private complete({ html, key }: StyledHTML): void {
    this.pending.get(key)?.resolve(html);
    this.pending.delete(key);
  }

  private requiresProcessing(html: unknown): boolean {
    return typeof html === 'string' && RegExpUtils.looseStyleTag().test(html);
  }

  /** With the browser's own style sheet in front: elsewhere the defaults are others. */
  private prepared(html: string): string {
    const uncovered = html.replace(
      COMMENTED_STYLESHEET,
      (_whole, rules: string) => `<style>${rules}</style`,
    );
    const first = uncovered.search(RegExpUtils.looseStyleTag());
    return `${uncovered.slice(0, first)}<style>${userAgentStylesheet}</style>${uncovered.slice(first)}`;
  }
}

export const InlineStyleTransformer = new InlineStyleTransformerClass();
