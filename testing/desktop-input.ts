import { connectToDisplay } from '../host/x11/connection';

/** A person's hands: what they do reaches whatever window is there, unlike a script's events. */
export interface DesktopInput {
  movePointer(x: number, y: number): Promise<void>;
  press(): Promise<void>;
  release(): Promise<void>;
  click(x: number, y: number, times?: number): Promise<void>;
  /** @param milliseconds from one press to the next */
  clickTwice(x: number, y: number, milliseconds: number): Promise<void>;
  /** Drags in small steps, as a hand does. */
  drag(from: readonly [number, number], to: readonly [number, number]): Promise<void>;
  /** @param keys such as "Escape", "a" or "Control_L+q" */
  pressKeys(keys: string): Promise<void>;
  /** Long enough for the system to repeat it. */
  holdKey(key: string, milliseconds: number): Promise<void>;
  close(): void;
}

const KEY_PRESS = 2;
const KEY_RELEASE = 3;
const BUTTON_PRESS = 4;
const BUTTON_RELEASE = 5;
const MOTION = 6;

/** The protocol's numbers of keys without a character of their own. */
const KEY_SYMBOLS: Readonly<Record<string, number>> = {
  Escape: 0xff1b,
  Return: 0xff0d,
  Tab: 0xff09,
  Control_L: 0xffe3,
  Shift_L: 0xffe1,
  Alt_L: 0xffe9,
  Home: 0xff50,
  End: 0xff57,
  Left: 0xff51,
  Down: 0xff54,
  Delete: 0xffff,
};

const F1 = 0xffbe;

const pause = (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds));

export async function connectInput(display: string): Promise<DesktopInput> {
  const connection = await connectToDisplay(display);
  const { requests } = connection;
  const tester = await connection.ask<any>(answer => requests.require('xtest', answer));
  const rows = await connection.ask<number[][]>(a => requests.GetKeyboardMapping(8, 248, a));
  const keyCode = (name: string) => {
    const functionKey = /^F(\d+)$/.exec(name);
    const symbol = functionKey
      ? F1 + Number(functionKey[1]) - 1
      : (KEY_SYMBOLS[name] ?? name.charCodeAt(0));
    return 8 + rows.findIndex(symbols => symbols.includes(symbol));
  };
  const fake = async (type: number, detail: number, x = 0, y = 0) => {
    tester.FakeInput(type, detail, 0, 0, x, y);
    await requests.sync();
  };
  /** The display keeps the time, however busy this process is. */
  const fakeButtonLater = (type: number, milliseconds: number) =>
    tester.FakeInput(type, 1, milliseconds, 0, 0, 0);
  const input: DesktopInput = {
    movePointer: (x, y) => fake(MOTION, 0, x, y),
    press: () => fake(BUTTON_PRESS, 1),
    release: () => fake(BUTTON_RELEASE, 1),
    async click(x, y, times = 1) {
      await input.movePointer(x, y);
      for (let click = 0; click < times; click++) {
        await input.press();
        await pause(30);
        await input.release();
        await pause(30);
      }
    },
    async clickTwice(x, y, milliseconds) {
      await input.movePointer(x, y);
      const held = 30;
      fakeButtonLater(BUTTON_PRESS, 0);
      fakeButtonLater(BUTTON_RELEASE, held);
      fakeButtonLater(BUTTON_PRESS, milliseconds - held);
      fakeButtonLater(BUTTON_RELEASE, held);
      await requests.sync();
    },
    async drag([fromX, fromY], [toX, toY]) {
      await input.movePointer(fromX, fromY);
      await input.press();
      const steps = 10;
      for (let step = 1; step <= steps; step++) {
        await pause(30);
        const part = step / steps;
        await input.movePointer(
          Math.round(fromX + (toX - fromX) * part),
          Math.round(fromY + (toY - fromY) * part),
        );
      }
      await pause(100);
      await input.release();
      // Nobody presses again at once, and the window must see that it was let go.
      await pause(100);
    },
    async pressKeys(keys) {
      const codes = keys.split('+').map(keyCode);
      for (const code of codes) await fake(KEY_PRESS, code);
      for (const code of codes.reverse()) await fake(KEY_RELEASE, code);
    },
    async holdKey(key, milliseconds) {
      await fake(KEY_PRESS, keyCode(key));
      await pause(milliseconds);
      await fake(KEY_RELEASE, keyCode(key));
    },
    close: () => connection.close(),
  };
  return input;
}
