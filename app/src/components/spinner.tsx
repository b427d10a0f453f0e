import { Component, type CSSProperties, type HTMLAttributes } from 'react';

export interface SpinnerProps extends HTMLAttributes<HTMLDivElement> {
  readonly visible?: boolean;
  /** Covers what is being worked on. */
  readonly withCover?: boolean;
}

interface SpinnerState {
  readonly hidden: boolean;
  /** An animation costs time even while nobody can see it. */
  readonly paused: boolean;
}

/** Work that ends sooner shows nothing. */
const SHOW_AFTER_MS = 300;
/** The fade is over by then. */
const PAUSE_AFTER_MS = 250;

const CENTERED: CSSProperties = {
  position: 'absolute',
  left: '50%',
  top: '50%',
  zIndex: 1001,
  transform: 'translate(-50%, -50%)',
};

const COVERING: CSSProperties = {
  position: 'absolute',
  top: 0,
  left: 0,
  width: '100%',
  height: '100%',
  opacity: 0.9,
  zIndex: 1000,
};

/** Says that something is going on, in the middle of its surroundings. */
export class Spinner extends Component<SpinnerProps, SpinnerState> {
  static readonly displayName = 'Spinner';
  override state: SpinnerState = { hidden: true, paused: true };
  private timer?: ReturnType<typeof setTimeout>;

  override componentDidMount() {
    if (this.props.visible) this.showSoon();
  }

  override componentDidUpdate({ visible: wasVisible, withCover: hadCover }: SpinnerProps) {
    const { visible, withCover } = this.props;
    if (visible === wasVisible && withCover === hadCover) return;
    const { hidden } = this.state;
    if (withCover) {
      if (hidden === !visible) return;
      this.setState(({ paused }) => ({ hidden: !visible, paused: paused && !visible }));
    } else if (visible === false && !hidden) {
      this.setState({ hidden: true });
      this.pauseSoon();
    } else if (visible && hidden) {
      this.showSoon();
    }
  }

  override componentWillUnmount() {
    clearTimeout(this.timer);
  }

  override render() {
    const { visible: _visible, withCover, style, ...others } = this.props;
    const { hidden, paused } = this.state;
    const dots = (
      <div
        {...others}
        className={['spinner', hidden && 'hidden', paused && 'paused'].filter(Boolean).join(' ')}
        style={{ ...style, ...CENTERED }}
      >
        {[1, 2, 3, 4].map(number => (
          <div key={number} className={`bounce${number}`} />
        ))}
      </div>
    );
    if (!withCover) return dots;
    return (
      <div
        className={hidden ? 'spinner-cover hidden' : 'spinner-cover'}
        style={{ ...style, ...COVERING, display: hidden ? 'none' : 'block' }}
      >
        {dots}
      </div>
    );
  }

  private showSoon() {
    this.after(SHOW_AFTER_MS, () => {
      if (this.props.visible) this.setState({ hidden: false, paused: false });
    });
  }

  private pauseSoon() {
    this.after(PAUSE_AFTER_MS, () => {
      if (!this.props.visible) this.setState({ paused: true });
    });
  }

  private after(milliseconds: number, act: () => void) {
    clearTimeout(this.timer);
    this.timer = setTimeout(act, milliseconds);
  }
}
