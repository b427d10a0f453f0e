/*
 * Runs an installed Firefox with a display and a profile of its own, and steers it over a
 * WebSocket with WebDriver BiDi commands. Every command goes through ask, which matches answers to
 * questions by their id; call uses it to run functions in the page, and searching, evaluating and
 * entering frames build on call. Which document they work on depends on the shared context, which
 * inFrame changes for as long as its work lasts, so nothing meant for the page should run beside
 * it.
 */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { setTimeout } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { connectInput } from './desktop-input';
import { startDisplay } from './display';
import type { OtherBrowser } from './other-browser';
import { spawnTied, stopProcess } from './tied-process';

const PROGRAM = 'firefox-esr';
const LIMIT_MS = 40_000;

/** On its page, which fills the screen of a test, and on nothing that can be pressed there. */
const CORNER = [1270, 890] as const;

/** What Firefox tells of a value in a page. */
interface RemoteValue {
  readonly value?: unknown;
  /**
   * Set when the value is a node of the page; it names that node in later commands.
   */
  readonly sharedId?: string;
}

interface Answer {
  /**
   * Absent from events, which Firefox sends unasked.
   */
  readonly id?: number;
  readonly result?: any; // eslint-disable-line @typescript-eslint/no-explicit-any
  readonly message?: string;
}

/**
 * Where the program is missing, spawnSync does not throw but gives a status of null, hence false.
 */
export const isFirefoxInstalled = () => spawnSync(PROGRAM, ['--version']).status === 0;

/** Firefox in a window of its own, with one person at it. */
export class FirefoxBrowser implements OtherBrowser {
  private readonly waiting = new Map<number, (answer: Answer) => void>();
  /**
   * The first tab, to which context returns after a frame.
   */
  private page = '';
  /** The page, or the frame that was entered. */
  private context = '';
  /**
   * Counted up before use, so the first id is 1 and 0 stays free for messages without one.
   */
  private lastId = 0;

  private constructor(
    readonly display: string,
    private readonly socket: WebSocket,
    private readonly end: () => Promise<void>,
  ) {
    socket.on('message', text => {
      const answer = JSON.parse(`${text}`) as Answer;
      // An event is looked up under 0, where nobody waits, and so is dropped.
      this.waiting.get(answer.id ?? 0)?.(answer);
    });
  }

  static async open(): Promise<FirefoxBrowser> {
    const display = await startDisplay();
    const home = await mkdtemp(join(tmpdir(), 'quenby-firefox-'));
    // Port 0 lets the system choose a free one, so several browsers can run at once. The port is
    // then read from standard error.
    const program = spawnTied(
      PROGRAM,
      ['--no-remote', '--remote-debugging-port', '0', '--profile', home],
      {
        stdio: ['ignore', 'ignore', 'pipe'],
        env: { ...process.env, HOME: home, DISPLAY: display.name, LANG: 'en_US.UTF-8' },
      },
    );
    // Firefox goes first, for it draws on the display and writes to the profile.
    const end = async () => {
      await stopProcess(program);
      await display.stop();
      await rm(home, { recursive: true, force: true, maxRetries: 5 });
    };
    // The caller has no browser to close if a step in here fails, so the process, display and
    // folder are cleared away at once.
    try {
      const socket = new WebSocket(`${await addressIn(program.stderr!)}/session`);
      await once(socket, 'open');
      const browser = new FirefoxBrowser(display.name, socket, end);
      // Has to come before the commands that work on tabs.
      await browser.ask('session.new', { capabilities: {} });
      browser.page = browser.context = (await browser.tabs())[0]!;
      return browser;
    } catch (error) {
      await end();
      throw error;
    }
  }

  async close(): Promise<void> {
    this.socket.close();
    await this.end();
  }

  async goTo(url: string): Promise<void> {
    await this.ask('browsingContext.navigate', { context: this.context, url, wait: 'complete' });
    // A new window gives the keyboard to its address, and only a real click takes it from there.
    const input = await connectInput(this.display);
    await input.click(...CORNER);
    input.close();
  }

  async goBack(): Promise<void> {
    await this.ask('browsingContext.traverseHistory', { context: this.context, delta: -1 });
  }

  /**
   * Only the source of the function reaches the page, so it can use its arguments but no variables
   * from around it. Arguments and result must survive JSON.
   */
  async evaluate<Result, Values extends readonly unknown[]>(
    work: (...values: Values) => Result,
    ...args: Values
  ): Promise<Awaited<Result>> {
    // Its own form for objects would have to be put together again.
    const inJson = `async values => JSON.stringify([await (${work})(...JSON.parse(values))])`;
    // The array around the result keeps the JSON valid when there is none: undefined travels as
    // [null] and arrives as null.
    const { value } = await this.call(inJson, JSON.stringify(args));
    return JSON.parse(value as string)[0];
  }

  async find(selector: string, text = ''): Promise<RemoteValue> {
    const deadline = performance.now() + LIMIT_MS;
    // Sent as source too, so it relies on its parameters alone.
    const look = (wanted: string, part: string) => {
      const found = [...document.querySelectorAll<HTMLElement>(wanted)].find(
        element => element.checkVisibility() && element.innerText.includes(part),
      );
      // The pointer can only reach what lies within the viewport.
      found?.scrollIntoView({ block: 'nearest' });
      return found;
    };
    for (;;) {
      const found = await this.call(`${look}`, selector, text);
      // Without a match the page returns undefined, which has no sharedId, and the search is
      // repeated every 100 ms until the deadline.
      if (found.sharedId) return found;
      if (performance.now() > deadline) throw new Error(`No ${selector} with "${text}" in sight`);
      await setTimeout(100);
    }
  }

  async click(selector: string, text?: string): Promise<void> {
    const { sharedId } = await this.find(selector, text);
    // With an element as origin, 0, 0 is its centre.
    const origin = { type: 'element', element: { sharedId } };
    await this.act({
      ...{ type: 'pointer', id: 'mouse' },
      actions: [
        { type: 'pointerMove', x: 0, y: 0, origin },
        { type: 'pointerDown', button: 0 },
        { type: 'pointerUp', button: 0 },
      ],
    });
  }

  async type(keys: string): Promise<void> {
    const actions = [...keys].flatMap(value => [
      { type: 'keyDown', value },
      { type: 'keyUp', value },
    ]);
    // A frame may be gone before the key is let go.
    await this.act({ type: 'key', id: 'keyboard', actions }, this.page);
  }

  async inFrame<Result>(selector: string, work: () => Promise<Result>): Promise<Result> {
    // Waits until the frame is there and visible; the query below would fail on a missing one.
    await this.find(selector);
    const windowOf = (wanted: string) =>
      document.querySelector<HTMLIFrameElement>(wanted)!.contentWindow;
    // A window comes back as a reference holding the id of its browsing context, not as data.
    const { value } = await this.call(`${windowOf}`, selector);
    this.context = (value as { readonly context: string }).context;
    try {
      return await work();
    } finally {
      // Also after a failure, or later commands would go to the frame. It returns to the page even
      // from a frame within a frame.
      this.context = this.page;
    }
  }

  async tabs(): Promise<readonly string[]> {
    // Depth 0 leaves out the frames within the tabs.
    const { contexts } = await this.ask('browsingContext.getTree', { maxDepth: 0 });
    return contexts.map(({ context }: { readonly context: string }) => context);
  }

  private async act(source: object, context = this.context): Promise<void> {
    await this.ask('input.performActions', { context, actions: [source] });
  }

  private async call(work: string, ...texts: readonly string[]): Promise<RemoteValue> {
    const { result, exceptionDetails } = await this.ask('script.callFunction', {
      functionDeclaration: work,
      arguments: texts.map(value => ({ type: 'string', value })),
      awaitPromise: true,
      target: { context: this.context },
    });
    // An error thrown in the page arrives as a normal answer and becomes a failure only here.
    if (exceptionDetails) throw new Error(exceptionDetails.text);
    return result;
  }

  private async ask(method: string, params: object): Promise<NonNullable<Answer['result']>> {
    const id = ++this.lastId;
    const answer = await new Promise<Answer>(resolve => {
      // Registered before sending, so that the answer finds its waiter.
      this.waiting.set(id, resolve);
      this.socket.send(JSON.stringify({ id, method, params }));
    });
    this.waiting.delete(id);
    // A command with nothing to tell still answers with an empty object, which passes; only an
    // error has no result.
    if (!answer.result) throw new Error(`${method}: ${answer.message}`);
    return answer.result;
  }
}

/** Where Firefox listens for us, among all that it says when it starts. */
async function addressIn(output: Readable): Promise<string> {
  const lines = createInterface(output);
  for await (const line of lines) {
    const [, address] = /listening on (ws:\S+)/.exec(line) ?? [];
    if (!address) continue;
    // Leaving the loop closes the reader, which pauses the stream. Unless it flows on, the pipe
    // could fill up and block Firefox.
    output.resume();
    return address;
  }
  // Reached when the output ends without an address, as when the program quits early.
  throw new Error('Firefox did not start');
}
