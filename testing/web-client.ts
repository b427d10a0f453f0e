/*
 * Drives a Chromium through Playwright on a temporary profile folder, so that what a page stores
 * is still there for the next page. `open` makes the folder and the browser, `openPage` and
 * `signIn` work in them, and `close` ends both. Errors from the pages gather in one list, which
 * the caller can look at.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  chromium,
  type BrowserContext,
  type BrowserContextOptions,
  type LaunchOptions,
  type Page,
} from 'playwright-core';
import { installedBrowser } from './installed-browser';

interface Login {
  readonly email: string;
  readonly password: string;
}

/** A person's browser, whose disk outlives its pages. */
export class WebBrowser {
  /** What its pages have complained about. */
  readonly complaints: string[] = [];

  private constructor(
    private readonly site: string,
    private readonly profile: string,
    readonly context: BrowserContext,
  ) {
    context.on('weberror', complaint => this.complaints.push(`${complaint.error().stack}`));
    context.on('console', message => {
      if (message.type() === 'error') this.complaints.push(message.text());
    });
  }

  static async open(
    site: string,
    options: LaunchOptions & BrowserContextOptions = {},
  ): Promise<WebBrowser> {
    const profile = await mkdtemp(join(tmpdir(), 'quenby-browser-'));
    // Later keys win, so the caller's options can replace the viewport and even the browser that
    // is started.
    const context = await chromium.launchPersistentContext(profile, {
      ...installedBrowser,
      viewport: { width: 1280, height: 800 },
      ...options,
    });
    return new WebBrowser(site, profile, context);
  }

  async openPage(path = '/'): Promise<Page> {
    const page = await this.context.newPage();
    await page.goto(this.site + path);
    return page;
  }

  /** Through the service's own pages, and back to the client. */
  async signIn(page: Page, { email, password }: Login): Promise<void> {
    await page.getByRole('button', { name: 'Sign in with Kestova' }).click();
    const isSomebodyKnown = page.getByRole('button', { name: 'Use another account' });
    // The service shows either a choice of accounts or the form at once. `isVisible` does not
    // wait, so one of the two has to be there before it is asked.
    await isSomebodyKnown.or(page.getByLabel('E-mail address')).waitFor();
    if (await isSomebodyKnown.isVisible()) await isSomebodyKnown.click();
    await page.getByLabel('E-mail address').fill(email);
    await page.getByLabel('Password').fill(password);
    await page.getByRole('button', { name: 'Sign in' }).click();
    await page.getByRole('button', { name: 'Continue' }).click();
  }

  async close(): Promise<void> {
    await this.context.close();
    // Only after the browser has ended, since until then it may still write there. The retries
    // help where files are let go late.
    await rm(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
