import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from './dialog-options';

/** What the pages of the desktop build may ask of the host's services, by channel. */
export type HostRequests = {
  /** Opens the mail database for this window. Rejects when it cannot be read. */
  'database:open': (options?: DatabaseOptions) => void;
  /**
   * Foreground queries are answered in their order. Those in the background may take long: they
   * hold up neither the others nor the window.
   */
  'database:query': (
    sql: string,
    values?: readonly unknown[],
    isBackground?: boolean,
  ) => QueryAnswer;

  /** Starts an engine that runs until it is stopped. Resolves with the number of the run. */
  'engine:start': (options: EngineOptions) => number;
  /** Runs an engine to its end: "test" tries an account's settings, "reset" empties its cache. */
  'engine:run': (mode: 'test' | 'reset', options: EngineOptions) => EngineOutcome;

  /** Of places that are closed to pages it only tells whether a folder is there. */
  'files:exists': (path: string) => boolean;
  'files:stat': (path: string) => FileFacts;
  'files:read': (path: string, options?: { readonly lastBytes?: number }) => Uint8Array;
  'files:write': (path: string, content: string | Uint8Array, options?: FlushOptions) => void;
  /** Only where there is nothing yet. */
  'files:create': (path: string, content: string | Uint8Array) => void;
  'files:append': (path: string, content: string | Uint8Array) => void;
  /** With the missing folders above it. */
  'files:make-folder': (path: string) => void;
  /** The copy can be read and changed like any new file of the person's, whatever the original allows. */
  'files:copy': (from: string, to: string, options?: FlushOptions) => void;
  /** That of a new file of the person's. */
  'files:set-usual-mode': (path: string) => void;
  /** For other programs, which then ask where to save. The same for the same file, while it is there. */
  'files:read-only-copy': (path: string) => string;
  /** For files that need not outlive this run. It is there when this resolves. */
  'files:temporary-folder': () => string;
  /** The person's own, whatever it is called in their language. */
  'files:download-folder': () => string;
  /** Everything in a folder, over what is in the other one already. */
  'files:copy-tree': (from: string, to: string) => void;
  /** Takes the place of what is there. */
  'files:rename': (from: string, to: string) => void;
  /** A file, or an empty folder. */
  'files:remove': (path: string) => void;
  'files:remove-tree': (path: string) => void;
  /** Puts the file into the input that the page keeps under this number. */
  'files:fill-input': (path: string, key: number) => void;
  'files:list': (folder: string) => readonly string[];
  /** Reports changes of a file, or of what lies in a folder. Resolves with the watch's number. */
  'files:watch': (path: string) => number;

  /** The body follows in `http:data` messages. */
  'http:request': (id: string, request: HttpRequest) => HttpAnswer;

  /** The hosts that take mail for a domain. Rejects when there are none. */
  'dns:mx-records': (domain: string) => readonly string[];

  /** Rejects when the system cannot open the address. */
  'shell:open-external': (url: string, options?: { readonly activate?: boolean }) => void;
  /** Resolves with empty text, or with why not. */
  'shell:open-path': (path: string) => string;

  /** Lets guest pages run in this window, and tells how they fare. */
  'guest:prepare': () => void;

  /** Codes such as "de" or "en-GB". */
  'spelling:languages': () => readonly string[];
  'spelling:present-languages': () => readonly string[];
  'spelling:check-language': (language: string) => void;
  'spelling:learn-word': (word: string) => void;
  'spelling:unlearn-word': (word: string) => void;

  'clipboard:write-text': (text: string) => void;
  /** The picture as a `data:` address. */
  'clipboard:write-image': (address: string) => void;

  'dialog:open': (options: OpenDialogOptions, isDark?: boolean) => readonly string[];
  'dialog:save': (options: SaveDialogOptions, isDark?: boolean) => string | undefined;
  /** For a page that cannot show a box itself, because nobody sees it. */
  'dialog:message-box': (options: MessageBoxOptions) => MessageBoxAnswer;
};

/** What pages tell the host's services, without an answer. */
export type HostMessages = {
  /** One message to a running engine. */
  'engine:send': [run: number, message: object];
  'engine:kill': [run: number];
  'engine:attach-to-xcode': [run: number];
  'files:unwatch': [watch: number];
  'http:cancel': [id: string];
  'shell:show-item-in-folder': [path: string];
  'dialog:message-box-taken': [box: number];
  'dialog:message-box-answered': [box: number, answer: MessageBoxAnswer];
};

/** What the host's services tell a page. */
export type HostNews = {
  /** Complete lines of a running engine, in order, and the number of the first. */
  'engine:deltas': [run: number, lines: readonly string[], first: number];
  /** Exactly one for each run that was started. */
  'engine:close': [run: number, end: EngineEnd];
  'files:changed': [watch: number, name: string];
  'guest:news': [name: string, news: GuestNews];
  'http:data': [id: string, bytes: Uint8Array];
  /** The body is complete, or what went wrong. */
  'http:end': [id: string, error: string | null];
  /**
   * The main process asks the person something in this window. A page that hears of it only after
   * `deadline` (milliseconds since 1970) was busy, and the question has been asked elsewhere.
   */
  'dialog:show-message-box': [box: number, options: MessageBoxOptions, deadline: number];
};

/** What happens to a stranger's page inside one of ours. */
export type GuestNews =
  | { readonly type: 'navigated'; readonly url: string; readonly status: number }
  /** Chromium's word for why, such as "ConnectionRefused". */
  | { readonly type: 'failed'; readonly url: string; readonly reason: string }
  | { readonly type: 'finished' }
  /** It wants to show this in a window of its own. */
  | { readonly type: 'opens'; readonly url: string }
  /** On its console. */
  | { readonly type: 'says'; readonly text: string };

export interface DatabaseOptions {
  /**
   * Keeps the background reader and its cache for as long as the window lives. For the main window:
   * searches would otherwise start cold.
   */
  readonly keepsBackgroundReader?: boolean;
}

export interface QueryAnswer {
  /** Rows of a text that begins with "SELECT"; of any other what the statement did. */
  readonly result: readonly unknown[] | StatementRun;
  readonly milliseconds: number;
  /** How SQLite went about it, when that took conspicuously long. */
  readonly plan?: string;
}

export interface StatementRun {
  readonly changes: number;
  readonly lastInsertRowid: number;
}

export interface EngineOptions {
  /** With its secrets: they go to the engine and nowhere else. */
  readonly account: EngineAccount;
  readonly identity: object | null;
  /** The root address of the hosted service's identity server. */
  readonly identityServer: string;
  readonly isVerbose?: boolean;
}

export interface EngineAccount {
  readonly emailAddress: string;
  readonly settings?: Readonly<Record<string, unknown>>;
}

/** All that an engine printed until it ended by itself. */
export interface EngineOutcome {
  readonly code: number | null;
  readonly signal: string | null;
  readonly output: string;
  readonly errorOutput: string;
}

/** Names what an engine has said, for the main process, which still has it. */
export interface EngineLineName {
  readonly run: number;
  /** Counted from the beginning of the run. */
  readonly number: number;
}

export interface EngineEnd {
  /** -1: it could not be started; -2: it no longer listened. */
  readonly code: number | null;
  readonly signal: string | null;
  readonly error: { readonly message: string } | null;
}

export interface FileFacts {
  readonly size: number;
  readonly isFolder: boolean;
  /** Milliseconds since 1970. */
  readonly modifiedAt: number;
}

interface FlushOptions {
  /** Resolves only once a power cut can no longer take it. */
  readonly flush?: boolean;
}

export interface HttpRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: readonly (readonly [name: string, value: string])[];
  readonly body: Uint8Array<ArrayBuffer> | null;
  readonly redirect: 'follow' | 'error' | 'manual';
}

export interface HttpAnswer {
  readonly url: string;
  readonly status: number;
  readonly statusText: string;
  readonly headers: readonly (readonly [name: string, value: string])[];
  readonly wasRedirected: boolean;
}

/** Asks one of the host's services. Rejects with the fields of its error, such as `code`. */
export function askHost<Channel extends keyof HostRequests>(
  channel: Channel,
  ...args: Parameters<HostRequests[Channel]>
): Promise<ReturnType<HostRequests[Channel]>> {
  return host().invoke(channel, ...args) as Promise<ReturnType<HostRequests[Channel]>>;
}

export function tellHost<Channel extends keyof HostMessages>(
  channel: Channel,
  ...args: HostMessages[Channel]
): void {
  host().send(channel, ...args);
}

/** Returns the function that ends the subscription. */
export function onHostNews<Channel extends keyof HostNews>(
  channel: Channel,
  listener: (...args: HostNews[Channel]) => void,
): () => void {
  return host().on(channel, (...args) => listener(...(args as HostNews[Channel])));
}

function host() {
  if (!window.quenbyHost) throw new Error('Only the desktop build can do this');
  return window.quenbyHost;
}
