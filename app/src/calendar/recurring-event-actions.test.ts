/*
 * Checks what is queued when the person moves or deletes events, and what guests or organizers are
 * told of it. Stores, task queue and dialogs are replaced: a test sets whose address is whose
 * through `accountForEmail`, puts the numbers of the buttons to be pressed into `answers`, and
 * then looks at the tasks collected in `queued`. Changes stay unfinished until `finish` is called,
 * so a later change to the same event builds on the earlier one. Most texts are moved to the year
 * 2999, since nobody is told of a past meeting.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Actions } from '../flux/actions';
import { Account } from '../flux/models/account';
import { Event } from '../flux/models/event';
import { DestroyModelTask } from '../flux/tasks/destroy-model-task';
import type { EventRSVPTask } from '../flux/tasks/event-rsvp-task';
import type { MeetingChangeTask } from '../flux/tasks/meeting-change-task';
import type { SendEventInviteTask } from '../flux/tasks/send-event-invite-task';
import type { SyncbackEventTask } from '../flux/tasks/syncback-event-task';
import { addExclusionDate, createRecurrenceException, moveSeries } from '../icalendar/series-text';

const queued: SyncbackEventTask[] = [];
const answers: number[] = [];
const questions: object[] = [];
/**
 * Ends the latest wait for a local change. Until a test calls it, that change counts as still
 * under way.
 */
let finish: () => void;
vi.mock('../flux/stores/task-queue', () => ({
  TaskQueue: {
    waitForPerformLocal: () => new Promise<void>(resolve => (finish = resolve)),
    waitForPerformRemote: () => new Promise(() => {}),
  },
}));
/**
 * At first no address belongs to an account. What a test sets here stays for the following ones,
 * so each test that depends on it sets it anew.
 */
const accountForEmail = vi.fn((_address: string): { id: string } | null => null);
const AccountStore = {
  accountForEmail,
  // Derived from `accountForEmail`, so that one setting decides both questions and they cannot
  // contradict each other.
  aliasesFor: ([id]: string[]) =>
    [{ email: 'ann@example.org' }, { email: 'ben@example.org' }].filter(
      ({ email }) => accountForEmail(email)?.id === id,
    ),
  // Without an account id there is no account. Events made without one therefore have no news for
  // guests, and the tests of plain moves meet no question about them.
  accountForId: (id: string) =>
    id ? new Account({ id, emailAddress: 'ann@example.org', name: 'Ann' }) : null,
};
const calendars = [{ id: 'kims', isOthers: true }];
const DatabaseStore = {
  // Finds no event at all; a query for another model gets the calendars, of which `kims` is a
  // colleague's.
  findAll: async (model: unknown) => (model === Event ? [] : calendars),
};
vi.mock('../global/hub', () => ({ hub: () => ({ AccountStore, DatabaseStore }) }));
vi.mock('../flux/stores/account-store', () => ({
  // A getter, because `vi.mock` is hoisted above the constants of this module: the store is looked
  // up only when it is used.
  get AccountStore() {
    return AccountStore;
  },
}));
vi.mock('../platform/dialog-bridge', () => ({
  dialogBridge: {
    async showMessageBox(question: object) {
      questions.push(question);
      // Each question takes the next answer. When none is left the response is undefined, which
      // the questions about guests and about one's own copy take as a refusal, so an unforeseen
      // question of that kind stops the change.
      return { response: answers.shift() };
    },
  },
}));
vi.stubGlobal('AppEnv', { config: { get: () => undefined } });
const { deleteEvent, excludeOccurrence, modifyEventWithRecurringSupport } =
  await import('./recurring-event-actions');
const { editedMeeting } = await import('./own-meetings');
Actions.queueTask.listen(task => queued.push(task as SyncbackEventTask));
// Deletions are queued as a list and edits singly; both end up in the same array, in order.
Actions.queueTasks.listen(tasks => queued.push(...(tasks as SyncbackEventTask[])));

// `questions` is not emptied, so a test has to look at its last entry.
beforeEach(() => {
  queued.length = 0;
  answers.length = 0;
});

/**
 * Seconds since 1970, as events and changes have them. A bare year means its first moment in UTC.
 */
const at = (text: string) => Date.parse(text) / 1000;
/**
 * One hour on the first of January 2024, from nine o'clock. The given lines go inside the event,
 * after its times.
 */
const choir = (...lines: string[]) => {
  const head = ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20240101T090000Z'];
  return [...head, 'DTEND:20240101T100000Z', ...lines, 'END:VEVENT', 'END:VCALENDAR'].join('\r\n');
};
/**
 * Moves the date of 2 January from nine to eleven o'clock. For a whole series that means two hours
 * later, so its start goes from 09:00 to 11:00 on 1 January; an event without a series simply
 * takes the new times.
 */
const move = (event: object, isException = false) =>
  modifyEventWithRecurringSupport(
    {
      ...{ event: new Event(event), isException, isAllDay: false },
      originalOccurrenceStart: at('2024-01-02T09:00Z'),
      ...{ newStart: at('2024-01-02T11:00Z'), newEnd: at('2024-01-02T12:00Z') },
    },
    'move',
    'Choir',
  );

it.each([
  ['this date only', 0, 'Edit occurrence', 'RECURRENCE-ID:20240102T090000Z'],
  ['all dates', 1, 'Edit recurring event', 'DTSTART:20240101T110000Z'],
])('moves %s of a series', async (_, response, description, line) => {
  answers.push(response);
  const ics = choir('RRULE:FREQ=DAILY');
  // Each row has an id of its own, since the change of another row is still unfinished and would
  // otherwise supply the text.
  expect(await move({ id: `series ${response}`, ics })).toMatchObject({ success: true });
  expect(queued).toMatchObject([{ taskDescription: description, undoData: { ics } }]);
  expect(queued[0]!.event.ics).toContain(line);
});

it('changes nothing when the person thinks better of it', async () => {
  answers.push(2);
  const outcome = await move({ id: 'called off', ics: choir('RRULE:FREQ=DAILY') });
  expect(outcome).toEqual({ success: false, cancelled: true });
  expect(queued).toEqual([]);
});

it('asks nothing about an event that takes place once', async () => {
  await move({ id: 'once', ics: choir() });
  expect(queued[0]!.event.ics).toContain('DTSTART:20240102T110000Z');
});

it('builds the second of two quick changes on the first', async () => {
  const ics = choir('RRULE:FREQ=DAILY');
  // First this date only, then all dates twice.
  answers.push(0, 1, 1);
  await move({ id: 'twice', ics });
  // Gets the same old text again. The exception found in the second task can thus come only from
  // the first change.
  await move({ id: 'twice', ics });
  expect(queued[1]!.event.ics).toContain('RECURRENCE-ID');

  // Once the engine has made them, only its text counts.
  finish();
  // Lets whatever waits for the finished change run before the next move begins.
  await Promise.resolve();
  await move({ id: 'twice', ics });
  expect(queued[2]!.event.ics).not.toContain('RECURRENCE-ID');
});

it.each([
  ['send', 0, true, ['ben@example.org']],
  ['keep quiet', 1, true, undefined],
  ['think better of it', 2, false, null],
])('asks whether to tell the guests of new times: %s', async (_, response, success, told) => {
  // The organizer's address belongs to the event's own account, which makes the meeting the
  // person's own. The three buttons are then Send, Don’t Send and Cancel, numbered from 0.
  accountForEmail.mockReturnValue({ id: 'a' });
  const guests = ['ORGANIZER:mailto:ann@example.org', 'ATTENDEE:mailto:ben@example.org'];
  const ics = choir(...guests).replaceAll('2024', '2999');
  answers.push(response);
  expect((await move({ id: `told ${response}`, accountId: 'a', ics })).success).toBe(success);
  expect(queued).toHaveLength(success ? 1 : 0);
  // Keeping quiet still saves the new times, but the task carries no news.
  if (success) expect(queued[0]!.news?.flatMap(({ to }) => to)).toEqual(told);
});

it.each([
  ['new times', 0, [true, 1]],
  ['new times, after all not', 1, [false, 0]],
])(
  'says that only one’s own calendar gets %s of somebody else’s meeting',
  async (_, response, outcome) => {
    // The organizer has no account here, so guests get no news from us and the question is about
    // one's own copy: 0 goes on, 1 cancels.
    accountForEmail.mockReturnValue(null);
    const guests = ['ORGANIZER:mailto:vera@example.org', 'ATTENDEE:mailto:ann@example.org'];
    const ics = choir(...guests).replaceAll('2024', '2999');
    answers.push(response);
    const { success } = await move({ id: `own copy ${response}`, accountId: 'a', ics });
    expect([success, queued.length]).toEqual(outcome);
    expect(queued[0]?.news).toBeUndefined();
  },
);

// Her server tells the guests in any case.
it.each([
  ['moved', 0, 1],
  ['left as it is', 1, 0],
])('asks whether a colleague’s meeting is to be %s', async (_, response, count) => {
  accountForEmail.mockReturnValue(null);
  const guests = ['ORGANIZER:mailto:kim@example.org', 'ATTENDEE:mailto:ben@example.org'];
  const ics = choir(...guests).replaceAll('2024', '2999');
  answers.push(response);
  // The calendar makes it a colleague's meeting. Keeping quiet is not offered then, so 1 is
  // already Cancel.
  await move({ id: `kims ${response}`, accountId: 'a', calendarId: 'kims', ics });
  expect(queued).toHaveLength(count);
  expect(questions.at(-1)).toMatchObject({
    message: 'Tell the guests of this change?',
    buttons: ['Send', 'Cancel'],
  });
  expect(queued.flatMap(lettersOf)).toEqual([]);
});

/**
 * Gives an edit that moves the named date to 5 January, eleven o'clock. A date that had no text of
 * its own gets one, at the end.
 */
const moveDate = (date: string) => (ics: string) => {
  const [scheduled, start, end] = [date, '2999-01-05T11:00Z', '2999-01-05T12:00Z'].map(at);
  return createRecurrenceException(ics, scheduled!, start!, end!, false).masterIcs;
};
/**
 * The date of 2 January goes to the 3rd at the same hour, and with it the whole series.
 */
const moveAllByADay = (ics: string) => {
  const [scheduled, start, end] = ['02T09', '03T09', '03T10'].map(day => at(`2999-01-${day}:00Z`));
  return moveSeries(ics, scheduled!, { start: start!, end: end! });
};
const deleteDate = (ics: string) => addExclusionDate(ics, at('2999-01-02T09:00Z'), false);
// With a higher number in the calendar, the organizer's next change would seem to be old, and never be seen.
it.each([
  ['a date is deleted', deleteDate, [1, 4, 6]],
  ['a date gets new times', moveDate('2999-01-02T09:00Z'), [1, 4, 6, 1]],
  ['a date gets new times again', moveDate('2999-01-03T09:00Z'), [1, 6, 4]],
  // Each single date now stands where the next one was.
  ['all dates come a day later', moveAllByADay, [1, 4, 6]],
])('leaves somebody else’s series as new as it was when %s', (_, edit, numbers) => {
  accountForEmail.mockReturnValue(null);
  const guests = ['ORGANIZER:mailto:vera@example.org', 'ATTENDEE:mailto:ann@example.org'];
  const text = (...lines: string[]) => choir(...lines, ...guests).replaceAll('2024', '2999');
  const stamp = 'DTSTAMP:20260101T090000Z';
  // Cuts off the first and last line, those of the calendar, so that the event can be put into the
  // calendar of the series.
  const ownDate = (day: string, sequence: number) =>
    text(stamp, `SEQUENCE:${sequence}`, `RECURRENCE-ID:299901${day}T090000Z`)
      .split('\r\n')
      .slice(1, -1);
  // The series has number 1, its date of 3 January number 4 and that of 4 January number 6. A date
  // that first gets a text takes the 1 of the series; the one of 3 January keeps its 4 but goes to
  // the end, hence 1, 6, 4. After a move by a day, looking numbers up by date would give the first
  // exception the 6 of the second.
  const ics = text(stamp, 'SEQUENCE:1', 'RRULE:FREQ=DAILY').replace(
    'END:VCALENDAR',
    [...ownDate('03', 4), ...ownDate('04', 6), 'END:VCALENDAR'].join('\r\n'),
  );
  const edited = editedMeeting(new Event({ accountId: 'a', ics }), edit).ics;
  expect(edited.match(/SEQUENCE.*/g)?.map(line => line.trim())).toEqual(
    numbers.map(number => `SEQUENCE:${number}`),
  );
  expect(edited.match(/DTSTAMP.*/g)?.map(line => line.trim())).toEqual(numbers.map(() => stamp));
});

/** As the engine gets them with the change. */
const lettersOf = (change: unknown) => {
  const task = change as MeetingChangeTask;
  task.willBeQueued();
  return task.letters as unknown as SendEventInviteTask[] & EventRSVPTask[];
};

describe('deleting an event', () => {
  const guests = ['ORGANIZER:mailto:ann@example.org', 'ATTENDEE:mailto:ben@example.org'];
  // The end also serves as the id, so rows of a table need different ends to be different events.
  const remove = (ics: string, end: string) => {
    deleteEvent(new Event({ id: end, accountId: 'a', ics, recurrenceEnd: at(end) }));
    return queued[0] as unknown as DestroyModelTask;
  };

  it('tells the guests, invites them again when it comes back, and tells them of its end', async () => {
    accountForEmail.mockImplementation(email => (email === 'ann@example.org' ? { id: 'a' } : null));
    // From number 3 the cancellation makes 4, the invitation that undoes it 5, and the repeated
    // deletion 6. Guests' programs would ignore one that did not rise.
    const task = remove(choir('SEQUENCE:3', ...guests), '2999-01-01T10:00Z');
    const undo = task.createUndoTask();
    expect(undo).toMatchObject({ invitesGuests: true });
    const cancellations = [task, task.createIdenticalTask()].flatMap(lettersOf);
    expect(cancellations).toMatchObject([{ to: ['ben@example.org'] }, { to: ['ben@example.org'] }]);
    const texts = [cancellations[0]!, (undo as SyncbackEventTask).event, cancellations[1]!];
    // Programs of guests go by the newest.
    expect(texts.map(({ ics }) => /SEQUENCE:\d/.exec(ics)?.[0])).toEqual(
      [4, 5, 6].map(number => `SEQUENCE:${number}`),
    );
  });

  it('takes along the copy of a second account, and tells nobody of that', () => {
    // The second account is the guest here, and both hold the same text.
    accountForEmail.mockImplementation(email => ({ id: email === 'ann@example.org' ? 'a' : 'b' }));
    const ics = choir(...guests);
    const [meeting, copy] = ['a', 'b'].map(
      accountId => new Event({ id: accountId, accountId, ics, recurrenceEnd: at('2999') }),
    ) as [Event, Event];
    deleteEvent(meeting, [copy]);
    const tasks = queued as unknown as DestroyModelTask[];
    expect(tasks.map(({ accountId, modelId }) => accountId + modelId)).toEqual(['aa', 'bb']);
    // The copy is deleted quietly. Otherwise the second account would send the organizer, who is
    // the same person, a refusal.
    expect(tasks.map(task => lettersOf(task).length)).toEqual([1, 0]);
    expect(tasks.map(task => task.createUndoTask().accountId)).toEqual(['a', 'b']);
  });

  it.each([
    ['somebody else', null],
    ['somebody whose mailbox is here as well', { id: 'b' }],
    [
      'another account, whose address is an alias here',
      { id: 'b' },
      [{ email: 'ann@example.org' }],
    ],
  ])('declines the meeting of %s, and takes that back with it', async (...row) => {
    const [, organizer, aliases = []] = row;
    const aliasesFor = vi.spyOn(AccountStore, 'aliasesFor');
    // In the last row the organizer's address is also an alias of this account, though it belongs
    // to another one. The meeting must still count as somebody else's.
    aliasesFor.mockReturnValue([{ email: 'ben@example.org' }, ...aliases]);
    accountForEmail.mockImplementation(email =>
      email === 'ben@example.org' ? { id: 'a' } : organizer,
    );
    const task = remove(choir(...guests).replace('ATTENDEE', 'ATTENDEE;PARTSTAT=ACCEPTED'), '2999');
    expect(lettersOf(task)[0]).toMatchObject({ icsRSVPStatus: 'DECLINED', to: 'ann@example.org' });
    // Undoing has to send the answer the text held before, not merely take back the refusal.
    expect(task.createUndoTask()).toMatchObject({ answer: 'ACCEPTED' });

    // `remove` returns the first task in the queue, so the former deletion has to go.
    queued.length = 0;
    const calledOff = choir('STATUS:CANCELLED', ...guests).replace(
      'ATTENDEE',
      'ATTENDEE;PARTSTAT=ACCEPTED',
    );
    // A meeting that was called off needs no refusal, even if it had been accepted.
    expect(remove(calledOff, '2998')).toMatchObject({ formerAnswer: null });
    // Brings back the aliases derived from `accountForEmail`, which the following tests rely on.
    aliasesFor.mockRestore();
  });

  it('declines one date of somebody else’s series, and takes that back with it', async () => {
    accountForEmail.mockImplementation(email => (email === 'ben@example.org' ? { id: 'a' } : null));
    const accepted = guests.map(line => line.replace('ATTENDEE', 'ATTENDEE;PARTSTAT=ACCEPTED'));
    const series = choir('RRULE:FREQ=DAILY', ...accepted);
    const exclude = async (date: string) => {
      const event = new Event({ id: date, accountId: 'a', ics: series, recurrenceEnd: at('2999') });
      // Asks no question, since excluding a date always passes `tellsGuests`.
      await excludeOccurrence(event, at(date), false);
      // Empties the queue as well, so the next call finds its own task first.
      return queued.splice(0)[0]!;
    };
    const task = await exclude('2998-03-04T09:00Z');
    const undo = task.createUndoTask();
    // Deleting, undoing, undoing that again, and repeating the deletion: the answer has to change
    // sides each time.
    const changes = [task, undo, undo.createUndoTask(), task.createIdenticalTask()];
    const answers = changes.flatMap(lettersOf);
    expect(answers.map(({ icsRSVPStatus }) => icsRSVPStatus)).toEqual([
      'DECLINED',
      'ACCEPTED',
      'DECLINED',
      'DECLINED',
    ]);
    expect(answers[0]).toMatchObject({ to: 'ann@example.org' });
    // The answer names the single date and has no rule of repetition, or it would seem to decline
    // the whole series.
    expect(answers[0]!.ics).toContain('RECURRENCE-ID:29980304T090000Z');
    expect(answers[0]!.ics).not.toContain('RRULE');

    // The series goes on until 2999, but this date is past, and that is what counts.
    expect(lettersOf(await exclude('2024-03-04T09:00Z'))).toEqual([]);
  });

  it.each([
    ["another's meeting", null, '2999-01-01T11:00Z', choir(...guests)],
    [
      'a copy of one that another account holds',
      { id: 'b' },
      '2999-01-01T13:00Z',
      choir(...guests),
    ],
    ['a past meeting', { id: 'a' }, '2020-01-01T10:00Z', choir(...guests)],
    [
      'one that was called off before',
      { id: 'a' },
      '2999-01-01T14:00Z',
      choir('STATUS:CANCELLED', ...guests),
    ],
    ['one that nobody can read', { id: 'a' }, '2999-01-01T12:00Z', 'BEGIN:'],
  ])('tells nobody of %s', (_, organizer, end, ics) => {
    // Every address gets the same account, so the guest's belongs to it too; what decides is
    // whether the organizer's is the event's account `a`.
    accountForEmail.mockReturnValue(organizer);
    expect(remove(ics, end)).toMatchObject({ tellsGuests: false });
  });
});
