export interface IpcEvent {
  readonly sender: unknown;
  readonly senderId: number;
}

export type IpcListener = (event: IpcEvent, ...args: any[]) => void;

interface Registration {
  readonly listener: IpcListener;
  readonly isOnce: boolean;
}

/** Who listens on which channel: the half of the bridge that both builds have in common. */
export abstract class IpcChannels {
  private readonly channels = new Map<string, readonly Registration[]>();

  on(channel: string, listener: IpcListener): this {
    return this.register(channel, { listener, isOnce: false });
  }

  once(channel: string, listener: IpcListener): this {
    return this.register(channel, { listener, isOnce: true });
  }

  removeListener(channel: string, listener: IpcListener): this {
    const all = [...(this.channels.get(channel) ?? [])];
    const index = all.findLastIndex(registration => registration.listener === listener);
    if (index !== -1) this.channels.set(channel, all.toSpliced(index, 1));
    return this;
  }

  /** Of every channel when none is named. */
  removeAllListeners(channel?: string): this {
    for (const name of channel === undefined ? this.channels.keys() : [channel]) {
      if (this.channels.has(name)) this.channels.set(name, []);
    }
    return this;
  }

  /** To everybody who listens at this moment, whatever they change about it meanwhile. */
  protected deliver(channel: string, ...args: unknown[]) {
    for (const registration of this.channels.get(channel) ?? []) {
      if (registration.isOnce) this.forget(channel, registration);
      try {
        registration.listener({ sender: this, senderId: 0 }, ...args);
      } catch (error) {
        // One listener's fault must keep nothing from the next one.
        reportError(error);
      }
    }
  }

  /** The channel gets its first listener. */
  protected opened(_channel: string): void {}

  private register(channel: string, registration: Registration): this {
    const before = this.channels.get(channel);
    this.channels.set(channel, [...(before ?? []), registration]);
    if (!before) this.opened(channel);
    return this;
  }

  private forget(channel: string, registration: Registration) {
    const others = (this.channels.get(channel) ?? []).filter(other => other !== registration);
    this.channels.set(channel, others);
  }
}
