import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { SEEN_TIPS, buildClient, startClient, type Client, type ClientOptions } from './client';
import { DavServer } from './dav-server';
import { startDisplay } from './display';
import { startMailServer, type MailServer, type MailServerOptions } from './mail-server';
import { startSessionBus } from './session-bus';
import { setUpAccounts, trialAccounts } from './trial/accounts';

export interface ClientWithMail {
  /** The one that was started last. */
  readonly client: Client;
  /** What it was started with. */
  readonly options: ClientOptions;
  readonly server: MailServer;
  /** The first account's address. */
  readonly email: string;
  /** The main window, as soon as it lists mail. */
  readonly page: Page;
  /** Ends the program and starts it again. Gives the new main window. */
  restart(): Promise<Page>;
  stop(): Promise<void>;
}

/** The texts by path. */
export type PackageFiles = Readonly<Record<string, string>>;

export interface ClientWithMailOptions {
  /** The server plays Gmail. */
  readonly gmail?: MailServerOptions['gmail'];
  /** Called before the client starts. */
  readonly fill: (server: MailServer, email: string) => void | Promise<void>;
  /** Lays calendars and contacts of the accounts on a server of their own, which is only there with it. */
  readonly fillCalendars?: (server: DavServer) => Promise<void>;
  /** The person's own packages by name: their files, or the text of the only module. */
  readonly packages?: Readonly<Record<string, PackageFiles | string>>;
  readonly env?: Readonly<Record<string, string>>;
  /** The names of the controls that need no explanation any more: all, unless tips are tested. */
  readonly seenTips?: readonly string[];
}

/** The whole program: both accounts on a private mail server, set up as in a trial. */
export async function startClientWithMail(options: ClientWithMailOptions): Promise<ClientWithMail> {
  const [program, display, bus, server, configDir] = await Promise.all([
    buildClient(),
    startDisplay(),
    startSessionBus(),
    startMailServer({ accounts: trialAccounts, ...(options.gmail && { gmail: options.gmail }) }),
    mkdtemp(join(tmpdir(), 'quenby-')),
  ]);
  let client: Client | undefined;
  let dav: DavServer | undefined;
  const stop = async () => {
    await client?.stop();
    await Promise.all([program.remove(), display.stop(), bus.stop(), server.stop(), dav?.stop()]);
    await rm(configDir, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const [{ email }] = trialAccounts;
    await options.fill(server, email);
    if (options.fillCalendars) {
      dav = await DavServer.start(trialAccounts);
      await options.fillCalendars(dav);
    }
    await setUpAccounts(configDir, server, {
      davUrl: dav?.url,
      seenTips: options.seenTips ?? SEEN_TIPS,
    });
    await Promise.all(
      Object.entries(options.packages ?? {}).map(([name, source]) =>
        addPackage(configDir, name, source),
      ),
    );
    const clientOptions = {
      program: program.path,
      configDir,
      env: {
        DISPLAY: display.name,
        ...bus.env,
        // Otherwise the mail server could not prove who it is.
        NODE_EXTRA_CA_CERTS: server.certificateFile,
        ...options.env,
      },
    };
    const start = async () => {
      client = await startClient(clientOptions);
      const page = await client.window('default');
      // As systems do with what has lain there for some days, also under a running program.
      const temporary = await page.evaluate(() => window.quenbyHost!.boot.paths.temp);
      await rm(temporary, { recursive: true });
      return page;
    };
    const page = await start();
    const restart = async () => {
      await client!.stop();
      return start();
    };
    return {
      get client() {
        return client!;
      },
      options: clientOptions,
      server,
      email,
      page,
      restart,
      stop,
    };
  } catch (error) {
    await stop();
    throw error;
  }
}

async function addPackage(
  configDir: string,
  name: string,
  content: PackageFiles | string,
): Promise<void> {
  const manifest = { name, main: 'main.js', syncInit: true, engines: { quenby: '*' } };
  const files =
    typeof content === 'string'
      ? { 'package.json': JSON.stringify(manifest), 'main.js': content }
      : content;
  for (const [file, text] of Object.entries(files)) {
    const path = join(configDir, 'packages', name, file);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
  }
}
