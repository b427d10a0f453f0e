import { setTimeout } from 'node:timers/promises';
import type { Engine } from '../engine';
import type { Dav } from './dav';

/** Loads the code for calendars and contacts at its first use: many accounts have neither. */
export class LazyDav {
  /** Called when a server has a change whose letters had to wait for that. */
  onFreedLetters: () => void = () => undefined;
  private loading: Promise<Dav> | undefined;
  private hasStarted = false;
  private ended = false;
  private sleep = new AbortController();

  constructor(private readonly engine: () => Engine) {}

  load(): Promise<Dav> {
    return (this.loading ??= import('./dav').then(({ Dav }) => {
      const dav = new Dav(this.engine());
      if (this.ended) dav.end();
      return dav;
    }));
  }

  /** Reads calendars and contacts from now on. */
  start(): void {
    if (this.hasStarted) return;
    this.hasStarted = true;
    void this.load().then(dav => dav.start());
  }

  /** Somebody wants to see what is new. */
  look(): void {
    this.endSleep();
    void this.load().then(({ reader }) => reader.look());
  }

  /** For work that waits for a server: the network may be back before the time is over. */
  async untilWokenOr(wait: number, callOff: AbortSignal): Promise<void> {
    const waking = AbortSignal.any([callOff, this.sleep.signal]);
    await setTimeout(wait, undefined, { signal: waking }).catch(() => undefined);
  }

  /** The network is back, or the computer was asleep. Nothing is loaded for that. */
  wake(): void {
    this.endSleep();
    void this.loading?.then(({ reader }) => reader.start());
  }

  /** Changes that wait for a server are tried again. */
  private endSleep(): void {
    this.sleep.abort();
    this.sleep = new AbortController();
  }

  end(): void {
    this.ended = true;
    void this.loading?.then(dav => dav.end());
  }
}
