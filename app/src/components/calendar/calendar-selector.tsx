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
          <optgroup
            key={accountId}
            label={accounts.find(({ id }) => id === accountId)?.label ?? accountId}
          >
            {editable
              .filter(calendar => calendar.accountId === accountId)
              .map(({ id, name }) => (
                <option key={id} value={id} dir="auto">
                  {name}
                </option>
              ))}
          </optgroup>
        ))}
      </select>
    </div>
  );
}
