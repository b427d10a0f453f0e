import type { Readable } from 'node:stream';
import { once } from 'node:events';
import { connectToDisplay } from '../host/x11/connection';
import { spawnTied, stopProcess } from './tied-process';

export interface TestDisplay {
  /** The value of `DISPLAY` for the programs that shall appear there. */
  readonly name: string;
  stop(): Promise<void>;
}

/** Every window test also holds with another one, which this setting names. */
const WINDOW_MANAGER = process.env.QUENBY_TEST_WINDOW_MANAGER ?? 'openbox';

/** An invisible screen with a window manager, on a display number that nobody else uses. */
export async function startDisplay(): Promise<TestDisplay> {
  const server = spawnTied(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', '1280x900x24', '-nolisten', 'tcp', '-noreset'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  );
  const name = `:${await firstLine(server.stdio[3] as Readable)}`;
  const windowManager = spawnTied(WINDOW_MANAGER, [], {
    env: { ...process.env, DISPLAY: name },
    stdio: 'ignore',
  });
  await untilWindowManaged(name);
  return {
    name,
    async stop() {
      await stopProcess(windowManager);
      await stopProcess(server);
    },
  };
}

async function firstLine(stream: Readable): Promise<string> {
  let text = '';
  stream.on('data', chunk => (text += chunk));
  while (!text.includes('\n')) {
    const [more] = await Promise.race([once(stream, 'data'), once(stream, 'end')]);
    if (!more) throw new Error('Xvfb ended before it had a display');
  }
  return text.trim();
}

/** A window shown earlier than this would get no frame, no focus and no maximising. */
async function untilWindowManaged(display: string): Promise<void> {
  const connection = await connectToDisplay(display);
  const sign = await connection.atom('_NET_SUPPORTING_WM_CHECK');
  for (let tries = 0; !(await connection.property(connection.root, sign)); tries++) {
    if (tries === 200) throw new Error(`No window manager answers on ${display}`);
    await new Promise(resolve => setTimeout(resolve, 25));
  }
  connection.close();
}
