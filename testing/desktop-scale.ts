import { connectToDisplay } from '../host/x11/connection';

const SETTING = 'Gdk/WindowScalingFactor';

/** In place of a desktop that tells programs how many pixels of the screen to take for one of theirs. */
export interface DesktopScale {
  change(factor: number): Promise<void>;
  stop(): void;
}

/** To be there before the programs that shall hear of it. */
export async function startDesktopScale(display: string, factor: number): Promise<DesktopScale> {
  const connection = await connectToDisplay(display);
  const { requests, root } = connection;
  const names = ['_XSETTINGS_S0', '_XSETTINGS_SETTINGS'];
  const [owner, settings] = await Promise.all(names.map(connection.atom));
  const window = requests.AllocID();
  requests.CreateWindow(window, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
  let changes = 0;
  const change = async (newFactor: number) => {
    const data = settingsWith(newFactor, ++changes);
    requests.ChangeProperty(0, window, settings!, settings!, 8, data);
    await requests.sync();
  };
  await change(factor);
  requests.SetSelectionOwner(window, owner!, 0);
  await requests.sync();
  return { change, stop: () => connection.close() };
}

/** All settings of the desktop, which are this one number, as programs read them. */
function settingsWith(factor: number, serial: number): Buffer {
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const littleEndian = 0;
  const count = 1;
  const head = Buffer.from([0, 0, SETTING.length, 0]); // a number, and how long its name is
  const name = Buffer.alloc(Math.ceil(SETTING.length / 4) * 4);
  name.write(SETTING);
  return Buffer.concat([
    numbers(littleEndian, serial, count),
    ...[head, name, numbers(serial, factor)],
  ]);
}
