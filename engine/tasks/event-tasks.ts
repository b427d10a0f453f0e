import { readEvent } from '../dav/event-row';
import { firstEvent, valueIn } from '../dav/invitations';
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
import { lettersOf, namesOfLetters, withNews, type MeetingChange } from './letters-of-change';

interface SyncbackEventTask extends MeetingChange {
  /** A new one has no id yet. */
  readonly event: Partial<EventJSON> & Pick<EventJSON, 'ics'>;
  readonly calendarId: string;
  /** The event before the change, as the window knew it. */
  readonly undoData?: Pick<EventJSON, 'ics'> | null;
  /** Without an id: a deleted event comes back. */
  readonly isUndo?: boolean;
}

const uidOf = (ics: string) => valueIn(firstEvent(ics), 'UID');

/** Saves an event. */
export const syncbackEventTask = davTask<SyncbackEventTask>(
  'calendar',
  (task, engine) => withNews(task, engine, savingsOf(task, engine)),
  {
    about: ({ event }) => uidOf(event.ics),
    following: lettersOf,
    // Every window reads all tasks at each change.
    shown: ({ undoData: _before, newData: _after, ...task }) =>
      task.letters ? withoutTexts(task) : task,
  },
);

function savingsOf(
  { event: { id, ics }, calendarId, undoData, isUndo }: SyncbackEventTask,
  engine: Engine,
): ObjectChange[] {
  if (id) return [changeOf(engine, id, ics, undoData?.ics)];
  const calendar = collectionFor(engine, 'VEVENT', calendarId);
  const uid = readEvent(ics).facts.icsuid;
  if (!uid) throw new KeyedError('refused', 'The event has no UID');
  const creation = creationOf(engine, calendar, { uid, tableName: 'Event', text: ics });
  return isUndo ? restorationOf(engine, creation) : [creation];
}

const withoutTexts = (task: SyncbackEventTask): TaskJSON => ({
  ...task,
  event: { ...task.event, ics: undefined },
  news: undefined,
  dateAnswer: undefined,
  letters: namesOfLetters(task),
});

interface DestroyEventTask extends TaskJSON {
  readonly events: readonly Pick<EventJSON, 'id'>[];
}

export const destroyEventTask = davTask<DestroyEventTask>('calendar', ({ events }, engine) =>
  deletionsOf(
    engine,
    events.map(({ id }) => id),
  ),
);

interface DestroyModelTask extends MeetingChange {
  readonly modelId: string;
  readonly modelName: string;
  /** As the person knew it. */
  readonly event?: Pick<EventJSON, 'ics'> | null;
  /** The person has called the meeting off themselves, by another of their accounts. */
  readonly isQuiet?: boolean;
}

/** The calendar's way to delete an event. */
export const destroyModelTask = davTask<DestroyModelTask>(
  'calendar',
  (task, engine) => {
    const { modelId, modelName, event, isQuiet } = task;
    if (modelName !== 'Event')
      throw new KeyedError('not-supported', `DestroyModelTask ${modelName}`);
    const seen = event?.ics || undefined;
    const deletions = deletionsOf(engine, [modelId]);
    return withNews(task, engine, deletions).map(deletion => ({ ...deletion, seen, isQuiet }));
  },
  {
    // An event that comes back has to wait for it, and has no id yet.
    about: ({ modelId }, [deletion]) => deletion?.uid ?? modelId,
    following: lettersOf,
    // The event in it is for the window that may bring it back.
    shown: task =>
      task.letters ? { ...task, event: undefined, letters: namesOfLetters(task) } : task,
  },
);

/** What has been deleted elsewhere meanwhile needs nothing more. */
export function deletionsOf(engine: Engine, ids: readonly string[]): ObjectChange[] {
  return ids.flatMap(id => deletionOf(engine, id) ?? []);
}
