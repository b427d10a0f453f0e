import type { Delta as DeltaOf } from '../app/src/flux/models/engine-protocol';
import { jsonText } from './json-text';
import type { ClientOutput } from './line-protocol';
import type { PrintedMessageKeys } from './model-json';

const SOON = 500;
const OBJECTS_PER_LINE = 500;
const CHARACTERS_PER_LINE = 1_000_000;

/** An object as a line carries it; only `id` and `__cls` are needed to remove one. */
export interface DeltaObject {
  readonly id: string;
  readonly __cls: string;
}

/**
 * The later state of an object, with what an earlier one announces: that is said only once, and must
 * not get lost when the object changes again before the line goes out.
 */
export function withNewsOf(earlier: DeltaObject | undefined, later: DeltaObject): DeltaObject {
  const { body, headersSyncComplete, fullSyncComplete, headerFields, hasMoved } = (earlier ??
    {}) as PrintedMessageKeys;
  if (body === undefined && !headersSyncComplete && !fullSyncComplete) return later;
  return {
    ...(body !== undefined && { body }),
    ...(headersSyncComplete && { headersSyncComplete }),
    ...(fullSyncComplete && { fullSyncComplete }),
    ...(headerFields && { headerFields }),
    ...(hasMoved && { hasMoved }),
    ...later,
  };
}

/** Objects of one class that were saved or removed, as every window of the client hears of them. */
export type Delta = DeltaOf<DeltaObject>;

/**
 * As within one change. Whoever has a conversation open that turns out to be part of another one follows its
 * messages there, and would otherwise be left with an empty page.
 */
function placeOf({ type, modelClass }: Delta): number {
  return (type === 'unpersist' ? 2 : 0) + (modelClass === 'Message' ? 0 : 1);
}

/**
 * Tells the client what changed, always after the commit: every window reads the database the
 * moment a line arrives. Each line makes lists query again, so what nobody waits for is gathered
 * and goes out twice a second, with each object in its last state only.
 */
export class DeltaPrinter {
  private readonly waiting = new Map<
    string,
    { readonly delta: Delta; readonly object: DeltaObject }
  >();
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly output: ClientOutput) {}

  now(deltas: readonly Delta[]): void {
    for (const delta of deltas) {
      this.print({ ...delta, modelJSONs: delta.modelJSONs.map(item => this.replace(delta, item)) });
    }
  }

  soon(deltas: readonly Delta[]): void {
    for (const delta of deltas) {
      for (const object of delta.modelJSONs) {
        const latest = this.replace(delta, object);
        this.waiting.set(`${delta.modelClass} ${object.id}`, { delta, object: latest });
      }
    }
    this.timer ??= setTimeout(() => this.flush(), SOON);
  }

  /**
   * An older state that still waits must not follow this one. What it announces is said with this
   * one, unless the object is gone.
   */
  private replace({ type, modelClass }: Delta, object: DeltaObject): DeltaObject {
    const key = `${modelClass} ${object.id}`;
    const earlier = this.waiting.get(key)?.object;
    this.waiting.delete(key);
    return type === 'persist' ? withNewsOf(earlier, object) : object;
  }

  whenRead(): Promise<void> {
    return this.output.whenRead();
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const groups = new Map<string, { readonly delta: Delta; readonly objects: DeltaObject[] }>();
    for (const { delta, object } of this.waiting.values()) {
      const key = `${delta.type} ${delta.modelClass}`;
      const group = groups.get(key);
      if (group) group.objects.push(object);
      else groups.set(key, { delta, objects: [object] });
    }
    this.waiting.clear();
    const inOrder = [...groups.values()].sort((a, b) => placeOf(a.delta) - placeOf(b.delta));
    for (const { delta, objects } of inOrder) this.print({ ...delta, modelJSONs: objects });
  }

  private print({ type, modelClass, modelJSONs }: Delta): void {
    let objects: string[] = [];
    let length = 0;
    const end = () => {
      if (objects.length === 0) return;
      const head = JSON.stringify({ type, modelClass }).slice(0, -1);
      const [first, ...others] = objects;
      const list = [`${head},"modelJSONs":[`, first, ...others.map(object => `,${object}`), ']}'];
      this.output.printPieces(list);
      objects = [];
      length = 0;
    };
    for (const object of modelJSONs) {
      const text = jsonText(object);
      if (objects.length === OBJECTS_PER_LINE || length + text.length > CHARACTERS_PER_LINE) end();
      objects.push(text);
      length += text.length;
    }
    end();
  }
}
