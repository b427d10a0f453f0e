import type {
  ReplicaOperation,
  ReplicaOperations,
  ReplicaReply,
  ReplicaRow,
  ReplicaStatement,
} from './replica-worker';

/** The browser build's copy of the database, which a worker keeps. */
export interface BrowserDatabase {
  /** False for one in memory, which goes with the page. */
  readonly persistent: boolean;
  /** Resolves when its file has turned out to be damaged. */
  readonly damage: Promise<Error>;
  all(sql: string, values?: readonly unknown[]): Promise<ReplicaRow[]>;
  run(sql: string, values?: readonly unknown[]): Promise<{ readonly changes: number }>;
  /**
   * Everything in one message, since the way to the worker takes longer than most statements. It is no
   * transaction by itself. Statements of the same text should stand together.
   */
  batch(statements: readonly ReplicaStatement[]): Promise<{ readonly changes: number }>;
  exec(sql: string): Promise<void>;
  /** Calls that are still waiting get no answer. */
  close(): void;
  /** Deletes it, but nothing that other people have written here. Resolves with whether it was on disk. */
  wipe(): Promise<boolean>;
}

/** As SQLite says it of a file that nothing can make good again. */
const DAMAGED = /SQLITE_(CORRUPT|NOTADB)/;

let opening: Promise<BrowserDatabase> | undefined;
let replicaName = 'mailbox';
let openAnew = (): Promise<BrowserDatabase> => {
  throw new Error(
    'DatabaseStore: browser worker URL not set — call setBrowserDatabaseWorkerUrl() during shell boot',
  );
};

/** To be called before anything loads the database store. */
export function setBrowserDatabaseWorkerUrl(workerUrl: string, name = 'mailbox'): void {
  replicaName = name;
  openAnew = () => openBrowserDatabase(name, workerUrl);
}

/** Each person has their own. */
export function nameOfReplica(): string {
  return replicaName;
}

/** The one that the page's mail is kept in. */
export async function openReplica(): Promise<BrowserDatabase> {
  return (opening ??= openAnew());
}

/** In place of one that was wiped. */
export function openReplicaAnew(): Promise<BrowserDatabase> {
  return openAnew();
}

/** Where the worker keeps the files of its replicas. */
export const REPLICA_FOLDER = '.quenby-opfs';

/** For a page that has none open. */
export async function deleteReplica(): Promise<void> {
  const replica = await openAnew();
  await replica.wipe();
}

interface PendingCall {
  readonly resolve: (result: any) => void;
  readonly reject: (error: Error) => void;
}

export async function openBrowserDatabase(
  dbName: string,
  workerUrl: string,
): Promise<BrowserDatabase> {
  const worker = new Worker(workerUrl, { type: 'module' });
  let tellDamage = (_error: Error) => {};
  const damage = new Promise<Error>(resolve => (tellDamage = resolve));
  const ask = callsTo(worker, error => {
    if (DAMAGED.test(error.message)) tellDamage(error);
  });
  const persistent = await ask('open', { dbName });
  return {
    persistent,
    damage,
    all: (sql, values = []) => ask('all', { sql, values }),
    run: async (sql, values = []) => ({ changes: await ask('run', { sql, values }) }),
    batch: async statements => ({ changes: await ask('batch', { statements }) }),
    exec: async sql => void (await ask('exec', { sql })),
    close: () => worker.terminate(),
    wipe: () => ask('wipe', {}).finally(() => worker.terminate()),
  };
}

function callsTo(worker: Worker, onError: (error: Error) => void) {
  const pending = new Map<number, PendingCall>();
  let lastId = 0;

  worker.addEventListener('message', ({ data: reply }: MessageEvent<ReplicaReply>) => {
    const call = pending.get(reply.id);
    pending.delete(reply.id);
    if (reply.ok) {
      call?.resolve(reply.result);
      return;
    }
    const error = new Error(reply.error);
    call?.reject(error);
    onError(error);
  });
  worker.addEventListener('error', ({ message }) => {
    const calls = [...pending.values()];
    pending.clear();
    for (const { reject } of calls) reject(new Error(message || 'worker error'));
  });

  return <Name extends ReplicaOperation>(op: Name, told: ReplicaOperations[Name]['told']) =>
    new Promise<ReplicaOperations[Name]['gives']>((resolve, reject) => {
      const id = ++lastId;
      pending.set(id, { resolve, reject });
      worker.postMessage({ ...told, id, op });
    });
}
