/*
 * Shows the chosen timespan in words and offers the others in a menu. It keeps no choice of its
 * own: a selection goes up as an id, and the new timespan comes back as a prop.
 */
import { DateUtils, dayjs, localized } from 'quenby-exports';
import { DropdownMenu, Menu } from 'quenby-component-kit';
import { DIVIDER_ID, getTimespanOptions, type Timespan, type TimespanOption } from './timespans';

interface TimespanSelectorProps {
  readonly timespan: Timespan;
  readonly onChange: (id: string) => void;
}

export function TimespanSelector({ timespan, onChange }: TimespanSelectorProps) {
  const options = getTimespanOptions();
  // The default "14" is at index 2.
  const current = options.findIndex(({ id }) => id === timespan.id);
  return (
    <div className="timespan-selector">
      <div className="timespan-text">{textOf(timespan)}</div>
      <DropdownMenu<TimespanOption>
        attachment={DropdownMenu.Attachment.RightEdge}
        items={options}
        itemKey={({ id }) => id}
        itemContent={({ id, name }) =>
          id === DIVIDER_ID ? <Menu.Item key={id} divider /> : <span>{name}</span>
        }
        defaultSelectedIndex={current}
        intitialSelectionItem={options[current]}
        onSelect={({ id }) => onChange(id)}
      />
    </div>
  );
}
TimespanSelector.displayName = 'TimespanSelector';

/**
 * Months are written without the weekday, the other timespans with it.
 */
function textOf({ id, startDate, endDate }: Timespan): string {
  const pattern = id.startsWith('month')
    ? localized('MMMM Do, h:mmA')
    : localized('dddd MMMM Do, h:mmA');
  // The difference is cut to whole days, so an end 23 hours ago still reads as "Now", while one
  // two days ago is written out.
  const endsNow = dayjs().diff(endDate, 'day') === 0;
  const end = endsNow ? localized('Now') : DateUtils.format(endDate, pattern);
  return `${DateUtils.format(startDate, pattern)} - ${end}`;
}
