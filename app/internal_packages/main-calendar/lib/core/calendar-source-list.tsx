/*
 * Groups the calendars by account and gives each a checkbox. Nothing is remembered here: a click
 * has toggleCalendar write the setting, and the tick changes once the new list of disabled ids
 * comes back through the props.
 */
import { calcColor, type Account, type Calendar } from 'quenby-exports';
import { toggleCalendar } from './disabled-calendars';

export interface CalendarSourceListProps {
  readonly accounts: readonly Account[];
  readonly calendars: readonly Calendar[];
  /**
   * Names the hidden ones, so a calendar that was just added is shown without any entry.
   */
  readonly disabledCalendars: readonly string[];
}

/** The calendars of each account, to be shown or hidden. */
export function CalendarSourceList(props: CalendarSourceListProps) {
  const { accounts, calendars, disabledCalendars } = props;
  // The set keeps the order of first appearance: calendars of accounts a, b, a give the sections
  // a, b. An account without calendars gets no section.
  const accountIds = [...new Set(calendars.map(({ accountId }) => accountId))];
  return accountIds.map(accountId => {
    const account = accounts.find(({ id }) => id === accountId);
    // Calendars whose account is not among those given are left out.
    if (!account) return null;
    const own = calendars.filter(calendar => calendar.accountId === accountId);
    return (
      <section key={accountId} className="calendar-account" aria-label={account.label}>
        <h2>{account.label}</h2>
        {own.map(({ id, name }) => (
          <CalendarToggle key={id} id={id} name={name} isShown={!disabledCalendars.includes(id)} />
        ))}
      </section>
    );
  });
}

interface CalendarToggleProps {
  readonly id: string;
  readonly name: string;
  readonly isShown: boolean;
}

function CalendarToggle({ id, name, isShown }: CalendarToggleProps) {
  return (
    <label className="calendar-toggle" title={name}>
      <input
        type="checkbox"
        checked={isShown}
        style={{ accentColor: calcColor(id) }}
        onChange={() => toggleCalendar(id)}
      />
      <span className="name">{name}</span>
    </label>
  );
}
