import type { Message } from 'quenby-exports';

/** Stands for a run of collapsed messages. */
export interface MinifiedBundle {
  readonly type: 'minifiedBundle';
  readonly messages: readonly Message[];
}

export type DisplayItem = Message | MinifiedBundle;

/** Why a message is open, by its id; collapsed ones have no entry. */
export type ExpandedState = Readonly<Record<string, 'default' | 'explicit'>>;

/** Folds long runs of collapsed messages. The first message and those at the end always show. */
export function withMinification(
  messages: readonly Message[],
  expandedState: ExpandedState,
  threshold: number,
): DisplayItem[] {
  const items: DisplayItem[] = [];
  let run: Message[] = [];
  messages.forEach((message, index) => {
    const expansion = expandedState[message.id];
    if (index > 0 && !expansion) {
      run.push(message);
      return;
    }
    // Above a message that opened by itself, the one before it gives it some context.
    const context = expansion === 'default' ? 1 : 0;
    items.push(...folded(run, context, threshold), message);
    run = [];
  });
  return [...items, ...run];
}

function folded(run: readonly Message[], context: number, threshold: number): DisplayItem[] {
  if (run.length < threshold + context) return [...run];
  const end = run.length - context;
  return [{ type: 'minifiedBundle', messages: run.slice(0, end) }, ...run.slice(end)];
}

export function isBundle(item: DisplayItem): item is MinifiedBundle {
  return (item as MinifiedBundle).type === 'minifiedBundle';
}
