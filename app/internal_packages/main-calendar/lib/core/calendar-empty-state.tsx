import { MailOnlyNote } from 'quenby-component-kit';
import { Actions, localized, Platform } from 'quenby-exports';

function openAccounts() {
  Actions.switchPreferencesTab('Accounts');
  Actions.openPreferences();
}

/** Shown while no account has a calendar. */
export function CalendarEmptyState() {
  return (
    <div className="calendar-empty-state">
      <h2>{localized('No Calendars')}</h2>
      <p>
        {localized(
          'None of your connected accounts provide calendars. Quenby supports calendars from providers with CalDAV support.',
        )}
      </p>
      <MailOnlyNote />
      {/* In a browser only whoever runs the service can add some. */}
      {!Platform.isBrowser() && (
        <button type="button" className="btn btn-emphasis btn-large" onClick={openAccounts}>
          {localized('Add a Calendar Account')}
        </button>
      )}
    </div>
  );
}
