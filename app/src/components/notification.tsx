import { Component, type HTMLAttributes, type ReactNode, type SyntheticEvent } from 'react';
import { localized } from '../intl';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';

export interface NotificationAction {
  readonly label: string;
  /** While its promise is open, the action shows that it is at work. */
  readonly fn: (event: SyntheticEvent) => unknown;
  readonly props?: HTMLAttributes<HTMLDivElement>;
}

export interface NotificationProps {
  readonly title: ReactNode;
  readonly subtitle?: ReactNode;
  readonly subtitleAction?: () => void;
  /** The name of an image. */
  readonly icon?: string;
  readonly actions?: readonly NotificationAction[];
  /** A number from 0 to 5. Where there is room for one banner only, the highest is shown. */
  readonly priority?: string;
  readonly isError?: boolean;
  readonly isDismissable?: boolean;
  /** Stays away for good when the person has dismissed it often enough. */
  readonly isPermanentlyDismissable?: boolean;
  /** What the dismissals are counted under. */
  readonly displayName?: string;
  readonly className?: string;
}

interface NotificationState {
  readonly isDismissed: boolean;
  readonly running: readonly string[];
}

/** As many dismissals mean that the banner is not wanted. */
const ENOUGH_DISMISSALS = 5;

/** Tells of a problem or makes an offer, with buttons to act on it. */
export class Notification extends Component<NotificationProps, NotificationState> {
  static readonly displayName: string = 'Notification';
  static readonly containerRequired = false;
  private isMounted = false;

  constructor(props: NotificationProps) {
    super(props);
    const isUnwanted =
      Boolean(props.isPermanentlyDismissable) && this.dismissals >= ENOUGH_DISMISSALS;
    this.state = { isDismissed: isUnwanted, running: [] };
  }

  override componentDidMount() {
    this.isMounted = true;
  }

  override componentWillUnmount() {
    this.isMounted = false;
  }

  override render() {
    const { title, icon, isError, className, priority } = this.props;
    if (this.state.isDismissed) return <span />;
    const { text, action } = this.subtitle();
    const actions = this.actions();
    return (
      <div
        className={['notification', isError && 'error', className].filter(Boolean).join(' ')}
        data-priority={priority}
      >
        <div className="title">
          {icon && <RetinaImg className="icon" name={icon} mode={RetinaImg.Mode.ContentPreserve} />}{' '}
          {title} <br />
          <span
            className={action ? 'subtitle has-action' : 'subtitle'}
            {...(action && pressable(action))}
          >
            {text}
          </span>
        </div>
        {actions.length > 0 && (
          <div className="actions-wrapper">
            {actions.map((each, index) => this.renderAction(each, `action-${index}`))}
          </div>
        )}
      </div>
    );
  }

  private renderAction({ label, fn, props }: NotificationAction, id: string) {
    return (
      <div
        key={id}
        id={id}
        className={this.state.running.includes(id) ? 'action loading' : 'action'}
        {...pressable(event => this.run(id, fn(event)))}
        {...props}
      >
        {label}
      </div>
    );
  }

  private actions(): readonly NotificationAction[] {
    const { actions = [], isDismissable } = this.props;
    const dismiss = { label: localized('Dismiss'), fn: () => this.dismiss(1) };
    return isDismissable ? [...actions, dismiss] : actions;
  }

  private subtitle(): { readonly text: ReactNode; readonly action?: () => void } {
    const { subtitle, subtitleAction, isPermanentlyDismissable } = this.props;
    if (!isPermanentlyDismissable || this.dismissals < 1) {
      return { text: subtitle, action: subtitleAction };
    }
    return {
      text: localized('Don’t show this again'),
      action: () => this.dismiss(ENOUGH_DISMISSALS),
    };
  }

  private run(id: string, result: unknown) {
    if (!(result instanceof Promise)) return;
    this.setState(({ running }) => ({ running: [...running, id] }));
    const end = () => {
      if (!this.isMounted) return;
      this.setState(({ running }) => ({ running: running.filter(other => other !== id) }));
    };
    result.then(end, end);
  }

  private dismiss(weight: number) {
    this.dismissals += weight;
    this.setState({ isDismissed: true });
  }

  private get dismissals(): number {
    const counts = (AppEnv.savedState.dismissedNotificationAsks ??= {});
    return (counts[this.props.displayName!] ??= 0);
  }

  private set dismissals(count: number) {
    AppEnv.savedState.dismissedNotificationAsks[this.props.displayName!] = count;
  }
}
