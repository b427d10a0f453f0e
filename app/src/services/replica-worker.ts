/** What a page and the worker that keeps its replica say to each other. */

export type ReplicaRow = Record<string, unknown>;

export interface ReplicaStatement {
  readonly sql: string;
  /** For the question marks, in their order. */
  readonly values?: readonly unknown[];
}

/** For each operation what it is told, and what it gives. */
export interface ReplicaOperations {
  /** Gives whether the replica will still be there when the page loads again. */
  open: { told: { readonly dbName: string }; gives: boolean };
  /** Takes several statements, without values. */
  exec: { told: { readonly sql: string }; gives: null };
  all: { told: ReplicaStatement; gives: ReplicaRow[] };
  /** Gives the number of changed rows. */
  run: { told: ReplicaStatement; gives: number };
  batch: { told: { readonly statements: readonly ReplicaStatement[] }; gives: number };
  /** Gives whether there were files. */
  wipe: { told: object; gives: boolean };
}

export type ReplicaOperation = keyof ReplicaOperations;

export type ReplicaRequest<Name extends ReplicaOperation = ReplicaOperation> = {
  [Each in Name]: { readonly id: number; readonly op: Each } & ReplicaOperations[Each]['told'];
}[Name];

export type ReplicaReply =
  | {
      readonly id: number;
      readonly ok: true;
      readonly result: unknown;
      readonly persistent: boolean;
    }
  | { readonly id: number; readonly ok: false; readonly error: string };
