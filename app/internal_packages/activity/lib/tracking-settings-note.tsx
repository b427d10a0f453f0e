/*
 * Names the tracking settings that are switched off, beside a button to the General preferences,
 * and renders nothing once both are on.
 */
import { Actions, Tracking, localized } from 'quenby-exports';
import { useSetting } from 'quenby-component-kit';

/** Leads to the settings without which messages have no buttons to be watched over. */
export function TrackingSettingsNote() {
  const { OPEN_TRACKING_ID, LINK_TRACKING_ID, TRACKING_SETTING } = Tracking;
  // Both hooks run on each render, ahead of the early return below. With only link tracking off,
  // names becomes one entry, "Enable link tracking"; with both off, the two are joined by a comma.
  const settings = [
    {
      isOn: useSetting(TRACKING_SETTING[OPEN_TRACKING_ID]!),
      name: localized('Enable read receipts'),
    },
    {
      isOn: useSetting(TRACKING_SETTING[LINK_TRACKING_ID]!),
      name: localized('Enable link tracking'),
    },
  ];
  const names = settings.filter(({ isOn }) => !isOn).map(({ name }) => name);
  if (names.length === 0) return null;
  return (
    <div>
      <button className="btn btn-small" onClick={openSettings}>
        {`${localized('Preferences')} > ${localized('General')}`}
      </button>
      {` ${names.join(', ')}`}
    </div>
  );
}

function openSettings() {
  Actions.switchPreferencesTab('General');
  Actions.openPreferences();
}
