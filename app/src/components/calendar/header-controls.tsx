import type { ReactNode } from 'react';
import { CalendarView } from '../../calendar/calendar-view';
import { localized } from '../../intl';
import { RetinaImg } from '../retina-img';

interface HeaderControlsProps {
  /** The period that the view shows. */
  readonly title: string;
  readonly prevAction?: () => void;
  readonly nextAction?: () => void;
  readonly onChangeView: (view: CalendarView) => void;
  /** The one that is shown. */
  readonly disabledViewButton: CalendarView;
  /** Stands behind the buttons of the views. */
  readonly children?: ReactNode;
}

/** The row above each view of the calendar. */
export function HeaderControls(props: HeaderControlsProps) {
  const { title, prevAction, nextAction, onChangeView, disabledViewButton, children } = props;
  return (
    <div className="header-controls">
      <div className="center-controls">
        {prevAction && (
          <TurnButton
            label={localized('Previous')}
            image="ic-calendar-left-arrow.png"
            onClick={prevAction}
          />
        )}
        <span className="title" dir="auto">
          {title}
        </span>
        {nextAction && (
          <TurnButton
            label={localized('Next')}
            image="ic-calendar-right-arrow.png"
            onClick={nextAction}
          />
        )}
      </div>
      <div className="view-controls">
        {Object.values(CalendarView).map(view => (
          <button
            key={view}
            type="button"
            className={view === disabledViewButton ? 'cur-view-btn' : 'view-btn'}
            // Not `disabled`: it keeps the focus that has brought the person here.
            aria-disabled={view === disabledViewButton}
            aria-current={view === disabledViewButton}
            onClick={() => view !== disabledViewButton && onChangeView(view)}
          >
            {labelOf(view)}
          </button>
        ))}
      </div>
      {children}
    </div>
  );
}
HeaderControls.displayName = 'HeaderControls';

interface TurnButtonProps {
  readonly label: string;
  readonly image: string;
  readonly onClick: () => void;
}

function TurnButton({ label, image, onClick }: TurnButtonProps) {
  return (
    <button
      type="button"
      className="btn btn-icon"
      aria-label={label}
      title={label}
      onClick={onClick}
    >
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}

function labelOf(view: CalendarView): string {
  switch (view) {
    case 'Day':
      return localized('Day');
    case 'Week':
      return localized('Week');
    case 'Month':
      return localized('Month');
    case 'Agenda':
      return localized('Agenda');
  }
}
