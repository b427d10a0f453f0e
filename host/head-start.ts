import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Chromium } from './chromium';
import { profilePathIn } from './chromium-profile';
import type { HostOptions } from './contract';
import { lockConfiguration, type InstanceLock, type SecondStart } from './single-instance';
import { systemLocale } from './system-locale';
import type { WindowSystem } from './window-system';
import { openX11 } from './x11';

export type HeadStartOptions = Pick<
  HostOptions,
  'configDirPath' | 'resourcePath' | 'isDeveloperBuild' | 'singleInstance'
>;

/**
 * What a window needs before it can open. Chromium takes longest of all, so a program can begin with
 * this and load the rest of its code meanwhile.
 */
export interface HeadStart {
  readonly lock: InstanceLock;
  /** Nobody answers there yet. */
  readonly pageServer: Server;
  readonly system: WindowSystem;
  /** Resolves when it can open windows. */
  readonly chromium: Promise<Chromium>;
  /** For another one, when the first has ended. */
  startChromium(): Promise<Chromium>;
}

/**
 * Fails when another process works with the configuration directory, when nothing can be stored there,
 * and when there is no desktop or no Chromium.
 */
export async function takeHeadStart(options: HeadStartOptions): Promise<HeadStart> {
  const { configDirPath, singleInstance } = options;
  const lock = await lockConfiguration(configDirPath, singleInstance ? describeStart : null);
  try {
    return await prepareWindows(options, lock);
  } catch (error) {
    // Whoever tells the person why may need a while, and the next start is not to wait for them.
    lock.release();
    throw error;
  }
}

async function describeStart(): Promise<SecondStart> {
  // A terminal may still name the display of a session that is long over. Nobody has to give way to that.
  const system = await openX11().catch(() => null);
  system?.close();
  const display = system ? process.env.DISPLAY : undefined;
  return { argv: process.argv, workingDirectory: process.cwd(), display };
}

async function prepareWindows(options: HeadStartOptions, lock: InstanceLock): Promise<HeadStart> {
  const { configDirPath, resourcePath, isDeveloperBuild } = options;
  // Chromium's own first page may ask before the program is ready, and is to wait anyway.
  const pageServer = createServer();
  pageServer.listen(0, '127.0.0.1');
  // The display comes before Chromium: a window that appears earlier would be seen, and never caught.
  const [system] = await Promise.all([openX11(), once(pageServer, 'listening')]);

  const port = isDeveloperBuild ? process.env.QUENBY_DEBUGGING_PORT : undefined;
  const launch = () =>
    Chromium.start({
      profilePath: profilePathIn(configDirPath),
      pagePort: (pageServer.address() as AddressInfo).port,
      language: systemLocale(),
      dictionaries: join(resourcePath, 'dictionaries'),
      desktop: system,
      ...(port && { debuggingPort: Number(port) }),
    });
  /** Starting may fail once: nothing is lost yet. What fails again would do so for ever. */
  const meet = async (launched: Promise<Chromium>, isLastTry = false): Promise<Chromium> => {
    const chromium = await launched;
    try {
      await chromium.attach();
      return chromium;
    } catch (error) {
      // Stuck as it is, it would keep the profile from the next one.
      await chromium.close();
      if (isLastTry) throw error;
      console.warn('Chromium could not open its first window, and is started again', error);
      return meet(launch(), true);
    }
  };
  const launched = launch();
  const chromium = meet(launched);
  chromium.catch(() => {}); // told to whoever waits for it
  // Whoever loads code now would otherwise hold up the few steps until its process runs.
  await launched;
  return {
    lock,
    pageServer,
    system,
    chromium,
    startChromium: () => meet(launch()),
  };
}
