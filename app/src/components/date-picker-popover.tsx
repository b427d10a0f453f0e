import { useRef, type ReactNode } from 'react';
import { DATE_FORMAT_LONG, DATE_FORMAT_SHORT, format } from '../dates/date-formats';
import type { Dayjs } from '../dates/date-library';
import { Actions } from '../flux/actions';
import { localized } from '../intl';
import { DateInput } from './date-input';
import { Menu } from './menu';

export interface DatePickerPopoverProps {
  /** By what each is called. Worked out when it is shown or chosen: "In 1 hour" moves on. */
  readonly dateOptions: Readonly<Record<string, () => Dayjs>>;
  /** @param label of the option, or "Custom" for a date that was typed */
  readonly onSelectDate: (date: Date, label: string) => void;
  readonly header?: ReactNode;
  readonly footer?: ReactNode;
  readonly className?: string;
  /** Takes a typed date as soon as it is understood. */
  readonly shouldSelectDateWhenInterpreted?: boolean;
}

/** Offers some dates, and a field for any other. */
export function DatePickerPopover(props: DatePickerPopoverProps) {
  const { dateOptions, onSelectDate, header, footer, className = '' } = props;
  const menu = useRef<Menu<string>>(null);
  const input = useRef<DateInput>(null);

  const chooseOption = (label: string) => {
    const date = dateOptions[label]!();
    input.current!.clearInput();
    onSelectDate(date.toDate(), label);
  };
  const chooseTyped = (date: Dayjs) => {
    menu.current!.clearSelection();
    onSelectDate(date.toDate(), 'Custom');
  };
  const submit = (date: Dayjs | null, text: string) => {
    if (date) chooseTyped(date);
    else {
      const message = localized("Sorry, we can't interpret %@ as a valid date.", text);
      void AppEnv.showErrorDialog(message);
    }
  };
  const option = (label: string) => (
    <div className="date-picker-popover-option">
      {label}
      <span className="time">{format(dateOptions[label]!(), DATE_FORMAT_SHORT)}</span>
    </div>
  );
  return (
    <div className={`date-picker-popover ${className}`}>
      <Menu
        ref={menu}
        items={Object.keys(dateOptions)}
        itemKey={label => label}
        itemContent={option}
        defaultSelectedIndex={-1}
        headerComponents={header}
        footerComponents={
          <>
            <div className="divider" />
            <DateInput
              ref={input}
              className="section date-input-section"
              dateFormat={DATE_FORMAT_LONG}
              onDateSubmitted={submit}
              onDateInterpreted={props.shouldSelectDateWhenInterpreted ? chooseTyped : undefined}
            />
            {footer}
          </>
        }
        onSelect={chooseOption}
        onEscape={() => Actions.closePopover()}
      />
    </div>
  );
}
DatePickerPopover.displayName = 'DatePickerPopover';
