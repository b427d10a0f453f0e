/*
 * Turns stored events into the occurrences within a span of time, and gives them anew whenever the
 * rows, the calendars or the unsynced changes change. Rows pass through the choice among copies,
 * then take on changes made here, then are spread into occurrences. A window has to be built
 * before anyone subscribes; building another leaves earlier subscribers on the old one.
 */
import { combineLatest, map, type Observable, of, switchMap, tap } from 'rxjs';
import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import { fromQuery, fromStore } from '../flux/observables/sources';
import { hub } from '../global/hub';
import { Disposable } from '../utils/disposable';
import { ChangingEvents } from './changing-events';
import { type EventOccurrence, occurrencesForEvents, type UnixWindow } from './occurrences';
import { copiesThatCount } from './organizers-copies';

export interface EventsInWindow {
  readonly events: readonly EventOccurrence[];
}

interface ShownWindow extends UnixWindow {
  /** Ids of hidden calendars. */
  readonly disabledCalendars?: readonly string[];
}

/** The events that take place in a span of time, kept up to date. */
export class CalendarDataSource {
  private observable: Observable<EventsInWindow> | undefined;

  /** @param onDelivered told of all that any subscriber is given, and for which span of time */
  constructor(
    private readonly onDelivered?: (events: readonly EventOccurrence[], window: UnixWindow) => void,
  ) {}

  buildObservable({ startUnix, endUnix, disabledCalendars = [] }: ShownWindow) {
    const { DatabaseStore } = hub();
    const { recurrenceStart, recurrenceEnd, calendarId } = Event.attributes;
    // Overlap is enough: an event that began before the window and ends in it counts, and so does
    // one that only touches an edge.
    const conditions = [
      recurrenceStart.lessThanOrEqualTo(endUnix),
      recurrenceEnd.greaterThanOrEqualTo(startUnix),
    ];
    if (disabledCalendars.length === 1) {
      conditions.push(calendarId.not(disabledCalendars[0]!));
    } else if (disabledCalendars.length > 1) {
      conditions.push(calendarId.notIn([...disabledCalendars]));
    }
    const query = DatabaseStore.findAll(Event, conditions);
    const calendars = fromQuery(DatabaseStore.findAll(Calendar));
    // Nothing comes until all three have given a value. The third only sets off a new pass; the
    // changes are read by `latest` below.
    this.observable = combineLatest([fromQuery(query), calendars, fromStore(ChangingEvents)]).pipe(
      switchMap(([rows, known]) => {
        // The answer may come at once or later. If newer rows arrive meanwhile, switchMap drops
        // the late one, so it cannot replace theirs.
        const copies = copiesThatCount(rows as Event[], known as Calendar[], disabledCalendars);
        return copies instanceof Promise ? copies : of(copies);
      }),
      map(rows => rows.map(row => ChangingEvents.latest(row))),
      map(rows => ({ events: occurrencesForEvents(rows, { startUnix, endUnix }) })),
      tap(({ events }) => this.onDelivered?.(events, { startUnix, endUnix })),
    );
    return this.observable;
  }

  subscribe(callback: (events: EventsInWindow) => void): Disposable {
    if (!this.observable)
      throw new Error('CalendarDataSource::subscribe - no window was built yet');
    const subscription = this.observable.subscribe(callback);
    return new Disposable(() => subscription.unsubscribe());
  }
}
