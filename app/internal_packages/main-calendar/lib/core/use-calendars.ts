/*
 * Joins the stored calendars, the accounts and the hidden calendars into one state that is
 * replaced whenever one of the three changes. An empty list is ambiguous while an account is new,
 * so it counts as loaded only after a wait, or once calendars arrive.
 */
import {
  AccountStore,
  Calendar,
  CalendarUtils,
  DatabaseStore,
  inOrderOf,
  isNewAccount,
  LONGEST_WAIT_FOR_CALENDARS_MS,
  setCalendarColors,
  type Account,
} from 'quenby-exports';
import { fromConfig, fromQuery, fromStore } from 'quenby-observables';
import { useEffect, useState } from 'react';
import { combineLatest } from 'rxjs';
import { DISABLED_CALENDARS } from './disabled-calendars';

export interface KnownCalendars {
  /** Before, nobody knows whether there are any. */
  readonly areLoaded: boolean;
  readonly calendars: readonly Calendar[];
  readonly accounts: readonly Account[];
  readonly disabledCalendars: readonly string[];
  readonly readOnlyCalendarIds: ReadonlySet<string>;
}

/** Always the same list: with a new one the views would ask for their events anew. */
const NONE: readonly string[] = [];

/** The calendars of all accounts, and which of them are hidden, now and after every change. */
export function useCalendars(): KnownCalendars {
  // The hidden calendars are read at once, so that they are known before the first delivery.
  const [known, setKnown] = useState<KnownCalendars>(() => ({
    areLoaded: false,
    calendars: [],
    accounts: [],
    readOnlyCalendarIds: new Set(),
    disabledCalendars: AppEnv.config.get(DISABLED_CALENDARS) ?? NONE,
  }));
  useEffect(() => {
    let endOfWait: ReturnType<typeof setTimeout> | undefined;
    // Builds on the latest state and changes the flag alone, so the accounts delivered before
    // stay.
    const stopWaiting = () => setKnown(latest => ({ ...latest, areLoaded: true }));
    const subscription = combineLatest([
      fromQuery(DatabaseStore.findAll(Calendar)),
      fromStore(AccountStore),
      fromConfig<readonly string[] | undefined>(DISABLED_CALENDARS),
    ]).subscribe(([all, store, disabledCalendars = NONE]) => {
      const shown = (all as Calendar[]).filter(
        calendar => !CalendarUtils.isPhantomMasterCalendar(calendar),
      );
      // Colours and the read-only ids are taken from this list, so phantom calendars have no part
      // in them.
      const calendars = inOrderOf(store.accounts(), shown);
      setCalendarColors(calendars);
      const readOnly = calendars.filter(calendar => calendar.readOnly);
      // Each delivery judges anew: a timer left from the one before could end a wait that has just
      // begun.
      clearTimeout(endOfWait);
      // One new account among several is enough to wait, but a single calendar of any account ends
      // it.
      const areComing = calendars.length === 0 && store.accounts().some(isNewAccount);
      if (areComing) endOfWait = setTimeout(stopWaiting, LONGEST_WAIT_FOR_CALENDARS_MS);
      setKnown({
        areLoaded: !areComing,
        calendars,
        accounts: store.accounts(),
        disabledCalendars,
        readOnlyCalendarIds: new Set(readOnly.map(({ id }) => id)),
      });
    });
    return () => {
      // The timer outlives the subscription unless it is stopped as well.
      clearTimeout(endOfWait);
      subscription.unsubscribe();
    };
  }, []);
  return known;
}
