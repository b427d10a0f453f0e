/*
 * Drives a WebKit window through WebKitWebDriver, which takes WebDriver commands over HTTP.
 * Opening starts a display, a temporary home and the driver, then begins a session whose address
 * is the base of every later command. Questions about the page run as scripts inside it, while
 * clicks and keys are commands of the driver. Closing ends the session first and then what was
 * started for it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { startDisplay, type TestDisplay } from './display';
import { findFreePort } from './free-port';
import type { OtherBrowser } from './other-browser';
import { spawnTied, stopProcess } from './tied-process';

/** A request that hangs must not hold up all others. */
const LIMIT_MS = 20_000;

/** What the driver calls an element of the page. */
type Element = Readonly<Record<string, string>>;
/**
 * Under this key, fixed by the WebDriver standard, the object that the driver returns for an
 * element holds its id.
 */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';

/** The engine of Safari in a window of its own, with one person at it. */
export class WebKitBrowser implements OtherBrowser {
  private constructor(
    readonly display: string,
    private readonly session: string,
    private readonly end: () => Promise<void>,
  ) {}

  static async open(): Promise<WebKitBrowser> {
    const display: TestDisplay = await startDisplay();
    const home = await mkdtemp(join(tmpdir(), 'quenby-webkit-'));
    const port = await findFreePort();
    const driver = spawnTied('WebKitWebDriver', [`--port=${port}`], {
      stdio: 'ignore',
      // The page's language comes from there, and "C" is none.
      env: { ...process.env, HOME: home, DISPLAY: display.name, LANG: 'en_US.UTF-8' },
    });
    // The driver goes first, as it uses both the display and the home folder. A failed start and
    // close() share this.
    const end = async () => {
      await stopProcess(driver);
      await display.stop();
      await rm(home, { recursive: true, force: true, maxRetries: 5 });
    };
    const address = `http://127.0.0.1:${port}/session`;
    try {
      const capabilities = { alwaysMatch: { timeouts: { script: LIMIT_MS, pageLoad: LIMIT_MS } } };
      const begin = () => ask<{ sessionId: string }>('POST', address, { capabilities });
      // The driver takes a moment until it listens.
      const { sessionId } = await begin().catch(() => setTimeout(1000).then(begin));
      return new WebKitBrowser(display.name, `${address}/${sessionId}`, end);
    } catch (error) {
      await end();
      throw error;
    }
  }

  async close(): Promise<void> {
    // A session that cannot be ended, as when the driver has died, must not keep the rest from
    // being stopped.
    await ask('DELETE', this.session).catch(() => undefined);
    await this.end();
  }

  goTo(url: string): Promise<void> {
    return this.do('url', { url });
  }

  goBack(): Promise<void> {
    return this.do('back', {});
  }

  evaluate<Result, Values extends readonly unknown[]>(
    work: (...values: Values) => Result,
    ...args: Values
  ): Promise<Awaited<Result>> {
    // Just the function's source reaches the page, so it can use nothing from around it; values
    // have to come through the arguments, as JSON.
    return this.do('execute/sync', { script: `return (${work})(...arguments)`, args });
  }

  async find(selector: string, text = ''): Promise<Element> {
    // 40 seconds, looked at only after a search has failed, so there is at least one search.
    const deadline = performance.now() + 2 * LIMIT_MS;
    for (;;) {
      const found = await this.evaluate(
        (wanted, part) =>
          [...document.querySelectorAll<HTMLElement>(wanted)].find(
            element => element.checkVisibility() && element.innerText.includes(part),
          ) as unknown as Element | undefined,
        selector,
        text,
      );
      if (found) return found;
      if (performance.now() > deadline) throw new Error(`No ${selector} with "${text}" in sight`);
      await setTimeout(100);
    }
  }

  async click(selector: string, text?: string): Promise<void> {
    const element = await this.find(selector, text);
    await this.do(`element/${element[ELEMENT]}/click`, {});
  }

  async type(keys: string): Promise<void> {
    // Spreading splits by code point, so an emoji made of two UTF-16 units stays one key.
    const actions = [...keys].flatMap(value => [
      { type: 'keyDown', value },
      { type: 'keyUp', value },
    ]);
    await this.do('actions', { actions: [{ type: 'key', id: 'keyboard', actions }] });
  }

  async inFrame<Result>(selector: string, work: () => Promise<Result>): Promise<Result> {
    // Looked up in the outer page, before the switch; what work() then finds is in the frame.
    await this.do('frame', { id: await this.find(selector) });
    try {
      return await work();
    } finally {
      await this.do('frame', { id: null });
    }
  }

  tabs(): Promise<readonly string[]> {
    return ask('GET', `${this.session}/window/handles`);
  }

  private do<Answer>(what: string, how: object): Promise<Answer> {
    return ask('POST', `${this.session}/${what}`, how);
  }
}

async function ask<Answer>(method: string, address: string, body?: object): Promise<Answer> {
  // 25 seconds against the driver's own 20 for scripts and page loads, so that its error arrives
  // before this gives up.
  const signal = AbortSignal.timeout(LIMIT_MS + 5000);
  const response = await fetch(address, { method, signal, body: body && JSON.stringify(body) });
  const { value } = (await response.json()) as { value: Answer & { error?: string } };
  if (!response.ok) throw new Error(`${method} ${address}: ${value.error}`);
  return value;
}
