import type { RepeatOption } from '../../calendar/repetition';
import type { ShowAs } from '../../icalendar/event-text';
import { localized } from '../../intl';
import { Switch } from '../switch';
import { EventPropertyRow } from './event-property-row';

/** The rows in the editor of an event that offer a choice. */

interface SelectorProps<Value extends string> {
  readonly value: Value;
  readonly onChange: (value: Value) => void;
}

type Choices<Value extends string> = readonly (readonly [value: Value, label: string])[];

interface ChoiceRowProps<Value extends string> extends SelectorProps<Value> {
  readonly label: string;
  readonly choices: Choices<Value>;
}

function ChoiceRow<Value extends string>(props: ChoiceRowProps<Value>) {
  const { label, choices, value, onChange } = props;
  return (
    <EventPropertyRow label={label}>
      <select
        tabIndex={0}
        aria-label={label.replace(/:$/, '')}
        value={value}
        onChange={({ target }) => onChange(target.value as Value)}
      >
        {choices.map(([choice, text]) => (
          <option key={choice} value={choice}>
            {text}
          </option>
        ))}
      </select>
    </EventPropertyRow>
  );
}

const ALERTS: Choices<string> = [
  ['none', localized('None [alert]')],
  ['5min', localized('5 minutes before')],
  ['10min', localized('10 minutes before')],
  ['15min', localized('15 minutes before')],
  ['30min', localized('30 minutes before')],
  ['1hour', localized('1 hour before')],
  ['2hours', localized('2 hours before')],
  ['1day', localized('1 day before')],
  ['2days', localized('2 days before')],
  ['1week', localized('1 week before')],
];

interface AlertSelectorProps extends SelectorProps<string> {
  /** What the event's reminder says where that is none of the others. */
  readonly ownAlert?: string;
}

export function AlertSelector({ ownAlert, ...props }: AlertSelectorProps) {
  const choices: Choices<string> = ownAlert ? [['other', ownAlert], ...ALERTS] : ALERTS;
  return <ChoiceRow {...props} label={localized('alert:')} choices={choices} />;
}

const REPETITIONS: Choices<RepeatOption> = [
  ['none', localized('None [repetition]')],
  ['daily', localized('Every Day')],
  ['weekly', localized('Every Week')],
  ['monthly', localized('Every Month')],
  ['yearly', localized('Every Year')],
];

interface RepeatSelectorProps extends SelectorProps<RepeatOption> {
  /** What the event's rule says where that is none of the others. */
  readonly ownRule?: string;
}

export function RepeatSelector({ ownRule, ...props }: RepeatSelectorProps) {
  const choices: Choices<RepeatOption> = ownRule
    ? [['other', ownRule], ...REPETITIONS]
    : REPETITIONS;
  return <ChoiceRow {...props} label={localized('repeat:')} choices={choices} />;
}

const AVAILABILITIES: Choices<ShowAs> = [
  ['busy', localized('Busy')],
  ['free', localized('Free')],
  ['tentative', localized('Tentative')],
];

export function ShowAsSelector(props: SelectorProps<ShowAs>) {
  return <ChoiceRow {...props} label={localized('show as:')} choices={AVAILABILITIES} />;
}

const COMMON_ZONES: Choices<string> = [
  ['America/New_York', 'Eastern Time'],
  ['America/Chicago', 'Central Time'],
  ['America/Denver', 'Mountain Time'],
  ['America/Los_Angeles', 'Pacific Time'],
  ['America/Anchorage', 'Alaska Time'],
  ['Pacific/Honolulu', 'Hawaii Time'],
  ['America/Toronto', 'Eastern Time (Toronto)'],
  ['America/Vancouver', 'Pacific Time (Vancouver)'],
  ['America/Mexico_City', 'Central Time (Mexico)'],
  ['America/Sao_Paulo', 'Brasilia Time'],
  ['Europe/London', 'Greenwich Mean Time'],
  ['Europe/Paris', 'Central European Time'],
  ['Europe/Berlin', 'Central European Time'],
  ['Europe/Moscow', 'Moscow Time'],
  ['Asia/Dubai', 'Gulf Standard Time'],
  ['Asia/Kolkata', 'India Standard Time'],
  ['Asia/Singapore', 'Singapore Time'],
  ['Asia/Hong_Kong', 'Hong Kong Time'],
  ['Asia/Tokyo', 'Japan Standard Time'],
  ['Asia/Seoul', 'Korea Standard Time'],
  ['Australia/Sydney', 'Australian Eastern Time'],
  ['Australia/Perth', 'Australian Western Time'],
  ['Pacific/Auckland', 'New Zealand Time'],
];

/** Any other zone stands first, while it is the chosen one. */
function zonesFor(chosen: string): Choices<string> {
  if (COMMON_ZONES.some(([zone]) => zone === chosen)) return COMMON_ZONES;
  const place = chosen.slice(chosen.lastIndexOf('/') + 1).replaceAll('_', ' ');
  return [[chosen, place], ...COMMON_ZONES];
}

export function TimeZoneSelector(props: SelectorProps<string>) {
  return <ChoiceRow {...props} label={localized('time zone:')} choices={zonesFor(props.value)} />;
}

interface AllDayToggleProps {
  readonly checked: boolean;
  readonly onChange: (checked: boolean) => void;
}

export function AllDayToggle({ checked, onChange }: AllDayToggleProps) {
  return (
    <EventPropertyRow label={localized('all-day:')}>
      <Switch checked={checked} label={localized('All day')} onChange={() => onChange(!checked)} />
    </EventPropertyRow>
  );
}
