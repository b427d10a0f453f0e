import { Component, type KeyboardEvent } from 'react';
import { format } from '../dates/date-formats';
import { dayjs, type Dayjs } from '../dates/date-library';
import { futureDateFromString } from '../dates/typed-dates';
import { localized } from '../intl';
import { isComposing } from '../platform/composing-keys';

export interface DateInputProps {
  readonly className?: string;
  /** How the date is written as which the text was understood. */
  readonly dateFormat?: string;
  readonly onDateInterpreted?: (date: Dayjs, text: string) => void;
  /** Without a date when the text names none in the future. */
  readonly onDateSubmitted?: (date: Dayjs | null, text: string) => void;
}

interface DateInputState {
  readonly text: string;
  readonly date: Dayjs | null;
}

const EMPTY: DateInputState = { text: '', date: null };

/** A field that understands dates as people write them, and says how it did. */
export class DateInput extends Component<DateInputProps, DateInputState> {
  static readonly displayName = 'DateInput';
  override state = EMPTY;
  private isMounted = false;

  override componentDidMount() {
    this.isMounted = true;
  }

  override componentWillUnmount() {
    this.isMounted = false;
  }

  clearInput(): void {
    setTimeout(() => {
      if (this.isMounted) this.setState(EMPTY);
    });
  }

  override render() {
    const { className = '', dateFormat } = this.props;
    const { text, date } = this.state;
    return (
      <div className={`umbrine-date-input ${className}`}>
        <input
          tabIndex={0}
          type="text"
          value={text}
          placeholder={localized("Or, 'next Monday at 2PM'")}
          onChange={event => this.read(event.target.value)}
          onKeyDown={event => this.submit(event)}
        />
        {date ? <span className="date-interpretation">{format(date, dateFormat)}</span> : <span />}
      </div>
    );
  }

  private read(text: string) {
    const date = futureDateFromString(text);
    if (date) this.props.onDateInterpreted?.(dayjs(date), text);
    this.setState({ text, date });
  }

  private submit(event: KeyboardEvent) {
    const { text } = this.state;
    if (isComposing(event.nativeEvent)) return;
    if ((event.key !== 'Enter' && event.key !== 'Return') || !text) return;
    // The key would go on in the draft that gets the caret back, and a menu around the field would act on it too.
    event.preventDefault();
    event.stopPropagation();
    // Time has passed since it was typed.
    this.props.onDateSubmitted?.(futureDateFromString(text), text);
  }
}
