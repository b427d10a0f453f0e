/** The names of the channels that are switched on, separated by commas. */
const SWITCH = 'quenby.log';

/**
 * Notes for developers that are silent until asked for: `localStorage['quenby.log'] = 'app:RxDB:slow'`
 * in the console switches a channel on, from the next load of the page.
 */
export class LogChannel {
  readonly isOn: boolean;

  constructor(name: string) {
    const channels = globalThis.localStorage?.getItem(SWITCH) ?? '';
    this.isOn = channels.split(',').includes(name);
  }

  log(...content: readonly unknown[]): void {
    if (this.isOn) console.log(...content);
  }
}
