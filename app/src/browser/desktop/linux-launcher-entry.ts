/*
 * Sends the number for the program's icon as a D-Bus signal over one socket that is opened on
 * first use and then kept. Numbers that come before the login is through wait in the connection's
 * queue. A failure drops connection and queue together, and the next number opens a new one.
 * Messages share a single serial counter, the greeting included.
 */
import { connect, type Socket } from 'node:net';
import { isLinux } from '../../platform/current-platform';
import { marshalHello, marshalMessage } from './launcher-entry-messages';
import { desktopName } from './package-description';

/** By which launchers find the icon that the number belongs to. */
export const APP_URI = `application://${desktopName}`;

/** The bus answers after the greeting, and nobody reads that. */
interface Connection {
  readonly socket: Socket;
  isReady: boolean;
  /**
   * Messages from before the login, oldest first.
   */
  readonly waiting: Buffer[];
}

let connection: Connection | null = null;
let serial = 0;

/** Shows how much mail there is on the program's icon in docks and launchers. */
export function emitLauncherEntryBadge(count: number, appUri = APP_URI): void {
  // Without a session bus there is nobody to tell, and that is no error.
  if (!isLinux() || !process.env.DBUS_SESSION_BUS_ADDRESS) return;
  const shown = sanitizeCount(count);
  try {
    sendRaw(marshalMessage(nextSerial(), appUri, shown, shown > 0));
  } catch (error) {
    console.warn('[launcher-badge] failed to emit signal:', error);
    resetConnection();
  }
}

export function sanitizeCount(count: number): number {
  // Rounds down, so 3.7 shows 3 and 0.5 shows none; NaN, Infinity and negative numbers become 0.
  return Number.isFinite(count) && count > 0 ? Math.floor(count) : 0;
}

function nextSerial(): number {
  serial = (serial + 1) >>> 0;
  return serial;
}

function sendRaw(message: Buffer): void {
  if (connection?.isReady) {
    connection.socket.write(message);
  } else if (connection) {
    connection.waiting.push(message);
  } else {
    const path = getSocketPath(process.env.DBUS_SESSION_BUS_ADDRESS!);
    // Without a usable path the number is dropped and connection stays null.
    if (path) connection = open(path, message);
  }
}

function getSocketPath(addresses: string): string | undefined {
  // Only the first of several addresses is tried.
  const [first = ''] = addresses.split(';');
  if (!first.startsWith('unix:')) return undefined;
  for (const pair of first.slice('unix:'.length).split(',')) {
    // Splits at the first "=" only, so a path may contain more of them: "path=/a=b" gives "path"
    // and "/a=b".
    const [key, value] = pair.split(/=(.*)/s);
    if (value === undefined) continue;
    if (key === 'path') return value;
    // Linux marks an abstract socket, which has no file, by a leading zero byte.
    if (key === 'abstract') return `\0${value}`;
  }
  return undefined;
}

function open(path: string, first: Buffer): Connection {
  const socket = connect(path);
  const opened: Connection = { socket, isReady: false, waiting: [first] };
  let received = '';
  socket.on('connect', () => {
    // The user's number goes out as the hex of its digits: 1000 becomes 31303030.
    const user = Buffer.from(String(process.getuid?.() ?? 0)).toString('hex');
    socket.write(`\0AUTH EXTERNAL ${user}\r\n`);
  });
  socket.on('data', data => {
    if (opened.isReady) return;
    received += data.toString('ascii');
    const lines = received.split('\r\n');
    // A chunk may end in the middle of a line; the rest waits for the next chunk.
    received = lines.pop()!;
    for (const line of lines) {
      if (line.startsWith('OK')) return begin(opened);
      if (/^(REJECTED|ERROR)/.test(line)) {
        console.warn('[launcher-badge] D-Bus auth failed:', line);
        return resetConnection(opened);
      }
    }
  });
  socket.on('error', error => {
    console.warn('[launcher-badge] socket error:', error.message);
    resetConnection(opened);
  });
  // By now a newer connection may have taken its place, so it passes its own along.
  socket.on('close', () => resetConnection(opened));
  return opened;
}

function begin(opened: Connection): void {
  opened.socket.write('BEGIN\r\n');
  // The greeting must come before the waiting messages, although their serials are lower.
  opened.socket.write(marshalHello(nextSerial()));
  opened.isReady = true;
  for (const message of opened.waiting.splice(0)) opened.socket.write(message);
}

/** The next number tries again from the beginning. */
function resetConnection(ended = connection): void {
  ended?.socket.destroy();
  // A late event of an old socket must not discard its successor.
  if (connection === ended) connection = null;
}
