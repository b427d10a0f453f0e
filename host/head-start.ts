import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Chromium } from './chromium';
import { profilePathIn } from './chromium-profile';
import type { HostOptions } from './contract';
import { lockConfiguration, type InstanceLock, type SecondStart } from './single-instance';
import { systemLocale } from './system-locale';
import type { WindowSystem } from './window-system';

export type HeadStartOptions = Pick<
  HostOptions,
  'configDirPath' | 'isDeveloperBuild' | 'singleInstance'
>;

/**
 * What a window needs before it can open. Chromium takes longest of all, so a program can begin with
 * this and load the rest of its code meanwhile.
 */
export interface HeadStart {
  readonly lock: InstanceLock;
  /** Who starts the program again is told about, also whoever did so before anybody listened. */
  hearSecondStarts(listener: (start: SecondStart) => void): void;
  /** Listens already, but nobody answers there yet. */
  readonly pageServer: Server;
  readonly system: WindowSystem;
  /** Resolves when it can open windows. */
  readonly chromium: Promise<Chromium>;
  /** For another one, when the first has ended. */
  startChromium(): Promise<Chromium>;
}

/** Fails when another process works with the configuration directory, or when there is no desktop. */
export async function takeHeadStart(options: HeadStartOptions): Promise<HeadStart> {
  const { configDirPath, singleInstance, isDeveloperBuild } = options;
  const us = { argv: process.argv, workingDirectory: process.cwd() };
  let hearSecondStarts!: HeadStart['hearSecondStarts'];
  const listener = new Promise<(start: SecondStart) => void>(resolve => {
    hearSecondStarts = resolve;
  });
  const lock = await lockConfiguration(configDirPath, singleInstance ? us : null, start => {
    void listener.then(tell => tell(start));
  });
  const pageServer = createServer().listen(0, '127.0.0.1');
  await once(pageServer, 'listening');

  const port = isDeveloperBuild ? process.env.QUENBY_DEBUGGING_PORT : undefined;
  const start = () =>
    Chromium.start({
      profilePath: profilePathIn(configDirPath),
      pagePort: (pageServer.address() as AddressInfo).port,
      language: systemLocale(),
      ...(port && { debuggingPort: Number(port) }),
    });
  const first = start();
  first.catch(() => {}); // told below, unless there is no desktop either
  // Read and opened long before Chromium shows its first window, which nobody is to see.
  const { openX11 } = await import('./x11');
  const system = await openX11();
  const attached = async (started: Promise<Chromium>) => {
    const chromium = await started;
    const caught = system.catchNextWindow(chromium.pid);
    await chromium.whileRunning(Promise.all([caught, chromium.attach()]));
    return chromium;
  };
  const chromium = attached(first);
  chromium.catch(() => {}); // told to whoever waits for it
  return {
    lock,
    hearSecondStarts,
    pageServer,
    system,
    chromium,
    startChromium: () => attached(start()),
  };
}
