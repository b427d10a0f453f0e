import type { AppBoot } from './app-boot';
import { BrowserIpcBus } from './browser-ipc-bus';
import { hostOfWindow, isBrowser } from './current-platform';
import type { PageHost } from './host-page';
import { IpcChannels, type IpcListener } from './ipc-channels';

/** How a window talks with the main process. */
export interface IpcBridge {
  send(channel: string, ...args: unknown[]): void;
  /** The page stands still until the answer is there. */
  sendSync(channel: string, ...args: unknown[]): any;
  invoke(channel: string, ...args: unknown[]): Promise<any>;
  on(channel: string, listener: IpcListener): this;
  once(channel: string, listener: IpcListener): this;
  removeListener(channel: string, listener: IpcListener): this;
  removeAllListeners(channel?: string): this;
}

export class HostIpc extends IpcChannels implements IpcBridge {
  /** What was asked once: the answers that came along with the page hold for the first question only. */
  private readonly asked = new Set<string>();

  send(channel: string, ...args: unknown[]) {
    this.host.send(channel, ...args);
  }

  sendSync(channel: string, ...args: unknown[]): any {
    if (args.length === 0 && !this.asked.has(channel)) {
      this.asked.add(channel);
      const { firstAnswers = {} } = this.host.boot.app as unknown as Partial<AppBoot>;
      if (channel in firstAnswers) return firstAnswers[channel];
    }
    return this.host.sendSync(channel, ...args);
  }

  invoke(channel: string, ...args: unknown[]): Promise<any> {
    return this.host.invoke(channel, ...args);
  }

  protected override opened(channel: string) {
    this.host.on(channel, (...args) => this.deliver(channel, ...args));
  }

  private get host(): PageHost {
    const host = hostOfWindow();
    if (!host) throw new Error('ipcBridge - only windows talk with the main process');
    return host;
  }
}

const browserBus = isBrowser() ? new BrowserIpcBus() : null;

export const ipcBridge: IpcBridge = browserBus ?? new HostIpc();

/** Hands a message to the client as if a main process had sent it. On the desktop there is one. */
export function deliverBrowserIpc(channel: string, ...args: unknown[]): void {
  browserBus?.receive(channel, ...args);
}
