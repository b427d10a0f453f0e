import Database from 'better-sqlite3';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';

/** What a second start wanted, and the directory in which its paths are meant. */
export interface SecondStart {
  readonly argv: string[];
  readonly workingDirectory: string;
  /** Where a window of it could open, as `DISPLAY` names it. */
  readonly display?: string;
}

export interface SecondStartListener {
  heard(start: SecondStart): void;
  /** The person sits at another display, which the second program then has to serve: this one is to end. */
  giveWay(): void;
}

/** Somebody else holds the configuration directory and has been told what we wanted. */
export class AlreadyRunning extends Error {
  constructor(configDirPath: string) {
    super(`Another Quenby is already using ${configDirPath}. End it, or name another directory.`);
  }
}

export interface InstanceLock {
  /** Until somebody listens, later starts wait. */
  hearSecondStarts(listener: SecondStartListener): void;
  /** Later starts wait for the lock from now on, instead of talking to a program that ends. */
  stopListening(): Promise<void>;
  release(): void;
}

/** Time for a Quenby that is just ending or starting to get ready for us. Chromium alone may need 20 seconds. */
const PATIENCE = 30_000;
const HEARD = 'heard';

/**
 * Makes this process the only one that works with a configuration directory. The system frees the
 * lock when we end, however that happens.
 */
export async function lockConfiguration(
  configDirPath: string,
  /** Gives what is told to the holder when it isn't us. Null when no other process is expected here at all. */
  describeStart: (() => Promise<SecondStart>) | null,
): Promise<InstanceLock> {
  const socketPath = join(configDirPath, 'instance.sock');
  const deadline = performance.now() + PATIENCE;
  let start: SecondStart | undefined;
  for (;;) {
    const lock = takeLock(join(configDirPath, 'instance.lock'));
    if (lock) {
      let listening: Promise<Server | null> | undefined;
      return {
        hearSecondStarts(listener) {
          listening = listen(socketPath, listener);
        },
        async stopListening() {
          const server = await listening;
          if (server?.listening) await new Promise(done => server.close(done));
        },
        release: () => lock.close(),
      };
    }
    start ??= await describeStart?.();
    const isTold = start !== undefined && (await handOver(socketPath, start));
    if (isTold || performance.now() > deadline) throw new AlreadyRunning(configDirPath);
    await new Promise(done => setTimeout(done, 100));
  }
}

/** An exclusive transaction on an empty database: Node itself cannot lock a file. */
function takeLock(path: string): Database.Database | null {
  const database = new Database(path, { timeout: 0 });
  try {
    // Its journal would need room on the disk, and a full one is no reason to stay closed.
    database.pragma('journal_mode = MEMORY');
    database.exec('BEGIN EXCLUSIVE');
    return database;
  } catch (error) {
    database.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return null;
    throw error;
  }
}

async function listen(path: string, listener: SecondStartListener): Promise<Server | null> {
  const server = createServer({ allowHalfOpen: true }, async socket => {
    // Whoever doesn't wait for the answer doesn't need it.
    socket.on('error', () => {});
    const start: SecondStart | null = await readAll(socket)
      .then(JSON.parse)
      .catch(() => null);
    const isElsewhere = start !== null && isOtherDisplay(start.display);
    // After any other word it waits for the lock.
    socket.end(isElsewhere ? 'ending' : HEARD);
    if (isElsewhere) listener.giveWay();
    else if (start) listener.heard(start);
  });
  try {
    // Left behind by a process that was killed; the lock is ours.
    await rm(path, { force: true });
    server.listen(path);
    await once(server, 'listening');
    return server;
  } catch {
    // The path may be too long for a socket. A second start then only says that we are running.
    return null;
  }
}

/** ":0" and ":0.0" are the same one. */
function isOtherDisplay(display: string | undefined): boolean {
  const [ours, theirs] = [process.env.DISPLAY, display].map(name => name?.replace(/\.\d+$/, ''));
  return Boolean(ours && theirs) && ours !== theirs;
}

async function handOver(path: string, start: SecondStart): Promise<boolean> {
  const socket = connect(path);
  socket.end(JSON.stringify(start));
  return (await readAll(socket).catch(() => '')) === HEARD;
}

async function readAll(socket: Socket): Promise<string> {
  const chunks: Buffer[] = [];
  // The answer still has to go the other way.
  for await (const chunk of socket.iterator({ destroyOnReturn: false })) chunks.push(chunk);
  return Buffer.concat(chunks).toString();
}
