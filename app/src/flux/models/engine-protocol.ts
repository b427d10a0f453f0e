import type { ModelJSON } from './utils/model-json';

/**
 * What a client and the sync engine of an account say to each other, one JSON object on each line. The hosted
 * service passes it on between browsers and its engines.
 */

/** What a client asks of a running engine. */
export type ClientMessage<TaskObject extends object = object> =
  | { readonly type: 'queue-task'; readonly task: TaskObject }
  | { readonly type: 'cancel-task'; readonly taskId: string }
  | { readonly type: 'need-bodies'; readonly ids: readonly string[] }
  /** Somebody looks at these messages: their files come before those of others, and one they have clicked on before all. */
  | { readonly type: 'need-files'; readonly ids: readonly string[]; readonly clickedId?: string }
  /** The client carries out the person's mail rules: it says so of each new message, and wants to hear of the others again. */
  | { readonly type: 'repeat-news' }
  | { readonly type: 'rules-have-run'; readonly ids: readonly string[] }
  | { readonly type: 'wake-workers' }
  /** They are in view, by their ids. */
  | { readonly type: 'look-at-folders'; readonly ids: readonly string[] }
  | { readonly type: 'sync-calendar' };

/** Objects of one class that the engine has saved or removed, or whose noted time has come. */
export interface Delta<ModelObject extends object = ModelJSON> {
  readonly type: 'persist' | 'unpersist' | 'metadata-expiration';
  /** The class that names the objects' table; an object's own class may derive from it. */
  readonly modelClass: string;
  readonly modelJSONs: readonly ModelObject[];
}
