import { readEvent } from '../dav/event-row';
import {
  changeOf,
  collectionFor,
  creationOf,
  deletionOf,
  type ObjectChange,
  restorationOf,
} from '../dav/object-changes';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { EventJSON, TaskJSON } from '../model-json';
import { davTask } from './dav-task';

interface SyncbackEventTask extends TaskJSON {
  /** A new one has no id yet. */
  readonly event: Partial<EventJSON> & Pick<EventJSON, 'ics'>;
  readonly calendarId: string;
  /** The event before the change, as the window knew it. */
  readonly undoData?: Pick<EventJSON, 'ics'> | null;
  /** Without an id: a deleted event comes back. */
  readonly isUndo?: boolean;
}

/** Saves an event. */
export const syncbackEventTask = davTask<SyncbackEventTask>(
  'calendar',
  ({ event, calendarId, undoData, isUndo }, engine) => {
    const { id, ics } = event;
    if (id) return [changeOf(engine, id, ics, undoData?.ics)];
    const calendar = collectionFor(engine, 'VEVENT', calendarId);
    const uid = readEvent(ics).facts.icsuid;
    if (!uid) throw new KeyedError('refused', 'The event has no UID');
    const creation = creationOf(engine, calendar, { uid, tableName: 'Event', text: ics });
    return isUndo ? restorationOf(engine, creation) : [creation];
  },
  {
    // Every window reads all tasks at each change.
    shown: task => ({
      ...task,
      event: { ...task.event, ics: undefined },
      undoData: undefined,
      newData: undefined,
    }),
  },
);

interface DestroyEventTask extends TaskJSON {
  readonly events: readonly Pick<EventJSON, 'id'>[];
}

export const destroyEventTask = davTask<DestroyEventTask>('calendar', ({ events }, engine) =>
  deletionsOf(
    engine,
    events.map(({ id }) => id),
  ),
);

interface DestroyModelTask extends TaskJSON {
  readonly modelId: string;
  readonly modelName: string;
  /** As the person knew it. */
  readonly event?: Pick<EventJSON, 'ics'> | null;
  readonly tellsGuests?: boolean;
  readonly formerAnswer?: string;
}

/** The calendar's way to delete an event. */
export const destroyModelTask = davTask<DestroyModelTask>(
  'calendar',
  ({ modelId, modelName, event }, engine) => {
    if (modelName !== 'Event')
      throw new KeyedError('not-supported', `DestroyModelTask ${modelName}`);
    const seen = event?.ics || undefined;
    return deletionsOf(engine, [modelId]).map(deletion => ({ ...deletion, seen }));
  },
  // The event in it is for the window that may bring it back, or has to tell its guests.
  {
    shown: task => (task.tellsGuests || task.formerAnswer ? task : { ...task, event: undefined }),
  },
);

/** What has been deleted elsewhere meanwhile needs nothing more. */
export function deletionsOf(engine: Engine, ids: readonly string[]): ObjectChange[] {
  return ids.flatMap(id => deletionOf(engine, id) ?? []);
}
