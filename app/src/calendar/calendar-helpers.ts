import { filter, firstValueFrom, map, takeUntil, timer } from 'rxjs';
import { localTimeZone } from '../dates/local-dates';
import { Actions } from '../flux/actions';
import type { Account } from '../flux/models/account';
import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import { fromQuery } from '../flux/observables/sources';
import { AccountStore } from '../flux/stores/account-store';
import { DatabaseStore } from '../flux/stores/database-store';
import { TaskQueue } from '../flux/stores/task-queue';
import { SyncbackEventTask } from '../flux/tasks/syncback-event-task';
import { Task } from '../flux/tasks/task';
import * as ICSEventHelpers from '../ics-event-helpers';
import { localized } from '../intl';
import { inOrderOf, ownFirst } from './calendar-order';
import { isNewAccount, LONGEST_WAIT_FOR_CALENDARS_MS } from './new-account';

/** What all views and editors of the calendar need to make events. */

export interface NewCalendarEvent {
  readonly summary: string;
  readonly start: Date;
  readonly end: Date;
  readonly isAllDay: boolean;
  readonly calendarId: string;
  readonly accountId: string;
  /** That of this computer when none is given. */
  readonly timezone?: string;
  readonly description?: string;
  readonly location?: string;
  readonly attendees?: readonly { readonly email: string; readonly name?: string }[];
  /** Such as "FREQ=WEEKLY". */
  readonly recurrenceRule?: string;
  /** A key of `ICSEventHelpers.ALARM_TRIGGERS`. */
  readonly alarm?: string;
  readonly showAs?: 'busy' | 'free' | 'tentative';
}

/**
 * New events go into the first one, unless the person chooses another. It is of the account from which they write new
 * messages, if they have chosen one, whatever the order of the accounts.
 */
export function getEditableCalendars(
  calendars: readonly Calendar[],
  disabledCalendars: readonly string[],
): readonly Calendar[] {
  const chosen = AppEnv.config.get('core.sending.defaultAccountIdForSend');
  const accounts = AccountStore.accounts();
  const isChosen = ({ id }: Account) => id === chosen;
  const ordered = [...accounts.filter(isChosen), ...accounts.filter(account => !isChosen(account))];
  return ownFirst(inOrderOf(ordered, calendars)).filter(
    ({ id, readOnly }) => !readOnly && !disabledCalendars.includes(id),
  );
}

/** Waits for the first one while an account is new. */
export async function editableCalendarsSoon(
  disabledCalendars: readonly string[],
): Promise<readonly Calendar[]> {
  const query = () => DatabaseStore.findAll<Calendar>(Calendar);
  const known = getEditableCalendars(await query(), disabledCalendars);
  if (known.length > 0 || !AccountStore.accounts().some(isNewAccount)) return known;
  const arriving = fromQuery(query()).pipe(
    map(calendars => getEditableCalendars(calendars as Calendar[], disabledCalendars)),
    filter(calendars => calendars.length > 0),
    takeUntil(timer(LONGEST_WAIT_FOR_CALENDARS_MS)),
  );
  return firstValueFrom(arriving, { defaultValue: [] });
}

export function showNoEditableCalendarsError(): void {
  void AppEnv.showErrorDialog(
    localized(
      "This account has no editable calendars. We can't create an event for you. Please make sure you have an editable calendar with your account provider.",
    ),
  );
}

/** After a longer wait, as without a connection, the person is busy with something else. */
const LONGEST_WAIT_TO_SHOW_MS = 15_000;

/** Resolves once the event is on the server and in sight, or the person knows why it is not. */
export async function createCalendarEvent(options: NewCalendarEvent): Promise<void> {
  const { calendarId, accountId, attendees = [] } = options;
  const uid = ICSEventHelpers.generateUID();
  const account = AccountStore.accountForId(accountId);
  const organizer = account && { email: account.emailAddress, name: account.name };
  const ics = ICSEventHelpers.createICSString({
    ...options,
    uid,
    organizer,
    timezone: options.timezone || localTimeZone(),
  });
  const event = new Event({
    calendarId,
    accountId,
    ics,
    icsuid: uid,
    recurrenceStart: unixOf(options.start),
    recurrenceEnd: unixOf(options.end),
  });
  event.title = options.summary;
  const invitesGuests = account !== null && attendees.length > 0;
  const task = SyncbackEventTask.forCreating({ event, calendarId, accountId, invitesGuests });
  const begun = performance.now();
  Actions.queueTask(task);
  const { status, error } = await TaskQueue.waitForPerformRemote(task);
  if (status !== Task.Status.Complete || error) return;
  // Showing it would close the form of the next event, with all that was typed there.
  if (performance.now() - begun > LONGEST_WAIT_TO_SHOW_MS) return;
  const stored = await DatabaseStore.findBy(Event, { icsuid: uid, accountId });
  if (stored) Actions.focusCalendarEvent({ id: stored.id, start: event.recurrenceStart });
}

const unixOf = (date: Date) => Math.floor(date.getTime() / 1000);
