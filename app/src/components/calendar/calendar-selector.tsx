import { calcColor } from '../../calendar/calendar-colors';
import { getEditableCalendars } from '../../calendar/calendar-helpers';
import type { Account } from '../../flux/models/account';
import type { Calendar } from '../../flux/models/calendar';
import { localized } from '../../intl';

interface CalendarSelectorProps {
  readonly calendars: readonly Calendar[];
  readonly accounts: readonly Account[];
  /** Ids of hidden calendars. */
  readonly disabledCalendars: readonly string[];
  readonly selectedCalendarId: string;
  readonly onChange: (calendarId: string, accountId: string) => void;
}

/** Into which calendar a new event goes. */
export function CalendarSelector(props: CalendarSelectorProps) {
  const { calendars, accounts, disabledCalendars, selectedCalendarId, onChange } = props;
  const editable = getEditableCalendars(calendars, disabledCalendars);
  const accountIds = new Set(editable.map(({ accountId }) => accountId));
  const labelOf = (accountId: string) =>
    accounts.find(({ id }) => id === accountId)?.label ?? accountId;
  // Closed, the control shows no group, and many servers call everybody's calendar the same.
  const nameOf = ({ name, accountId }: Calendar) =>
    accountIds.size > 1 ? `${name} (${labelOf(accountId)})` : name;
  const choose = (calendarId: string) => {
    const chosen = calendars.find(({ id }) => id === calendarId);
    if (chosen) onChange(chosen.id, chosen.accountId);
  };
  return (
    <div className="calendar-selector">
      <span className="calendar-dot" style={{ background: calcColor(selectedCalendarId) }} />
      <select
        tabIndex={0}
        aria-label={localized('Calendar')}
        value={selectedCalendarId}
        onChange={({ target }) => choose(target.value)}
      >
        {[...accountIds].map(accountId => (
          <optgroup key={accountId} label={labelOf(accountId)}>
            {editable
              .filter(calendar => calendar.accountId === accountId)
              .map(calendar => (
                <option key={calendar.id} value={calendar.id} dir="auto">
                  {nameOf(calendar)}
                </option>
              ))}
          </optgroup>
        ))}
      </select>
    </div>
  );
}
