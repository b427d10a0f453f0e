import { pathToFileURL } from 'node:url';
import type { XEvent } from 'x11';
import { connectToDisplay, type XConnection } from '../host/x11/connection';

/** The protocol by which programs under X11 drag things to each other. */
const PROTOCOL_VERSION = 5;
const REPLACE = 0;
const NOW = 0;
const LIMIT_MS = 5000;

/** Reaches a window's program, whatever that listens for. */
const NO_EVENTS = 0;

/** Drags files from a file manager to a point of the screen, and lets go. Tells whether the program there took them. */
export async function dropFiles(
  display: string,
  paths: readonly string[],
  [x, y]: readonly [number, number],
): Promise<boolean> {
  const manager = await connectToDisplay(display);
  try {
    const { requests, root, atom } = manager;
    const source = requests.AllocID();
    requests.CreateWindow(source, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
    const list = paths.map(path => `${pathToFileURL(path)}\r\n`).join('');
    const files = await atom('text/uri-list');
    await offer(manager, source, files, list);

    const target = await windowAt(manager, x, y);
    const tell = async (message: string, ...data: readonly number[]) => {
      const all = [source, ...data, 0, 0, 0, 0].slice(0, 5);
      requests.SendClientMessage(target, target, await atom(message), 32, all, NO_EVENTS);
    };
    await tell('XdndEnter', PROTOCOL_VERSION << 24, files);
    const copy = await atom('XdndActionCopy');
    let isWelcome = false;
    // The answer is about where the pointer was a moment earlier.
    for (const step of [20, 10, 0, 0]) {
      const answer = heard(manager, 'XdndStatus');
      await tell('XdndPosition', 0, ((x - step) << 16) | (y - step), NOW, copy);
      isWelcome = ((await answer)[1]! & 1) === 1;
      await new Promise(resolve => setTimeout(resolve, 100));
    }
    if (!isWelcome) {
      await tell('XdndLeave');
      await requests.sync();
      return false;
    }
    const end = heard(manager, 'XdndFinished');
    await tell('XdndDrop', 0, NOW);
    await end;
    return true;
  } finally {
    manager.close();
  }
}

/** Answers whoever asks for what is dragged. */
async function offer(manager: XConnection, source: number, form: number, text: string) {
  const { requests, atom } = manager;
  requests.on('event', event => {
    if (event.name !== 'SelectionRequest') return;
    const { requestor, selection, target, time } = event;
    const property = target === form ? event.property : 0;
    if (property) requests.ChangeProperty(REPLACE, requestor, property, form, 8, Buffer.from(text));
    const answer = { name: 'SelectionNotify', requestor, selection, target, time, property };
    requests.SendEvent(requestor, 0, NO_EVENTS, answer);
  });
  requests.SetSelectionOwner(source, await atom('XdndSelection'), NOW);
}

/** The program's answer of this kind. */
async function heard({ requests, atom }: XConnection, name: string): Promise<readonly number[]> {
  const type = await atom(name);
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`No ${name} came`)), LIMIT_MS);
    const hear = (event: XEvent) => {
      if (event.name !== 'ClientMessage' || event.message_type !== type) return;
      clearTimeout(timer);
      requests.off('event', hear);
      resolve(event.data);
    };
    requests.on('event', hear);
  });
}

/** The window there that takes what is dragged. It lies within the frame of the window manager. */
async function windowAt(manager: XConnection, x: number, y: number): Promise<number> {
  const { requests, root, ask } = manager;
  const isAware = await manager.atom('XdndAware');
  let window = root;
  while (!(await manager.property(window, isAware))) {
    const { child } = await ask<{ readonly child: number }>(answer =>
      requests.TranslateCoordinates(root, window, x, y, answer),
    );
    if (!child) throw new Error(`No window at ${x}, ${y} takes what is dragged`);
    window = child;
  }
  return window;
}
