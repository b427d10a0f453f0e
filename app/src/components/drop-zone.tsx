import { Component, type DragEvent, type HTMLAttributes } from 'react';

export interface DropZoneProps extends Omit<HTMLAttributes<HTMLDivElement>, 'onDrop'> {
  readonly shouldAcceptDrop: (event: DragEvent) => boolean;
  readonly onDrop?: (event: DragEvent) => void;
  readonly onDragStateChange?: (state: { readonly isDropping: boolean }) => void;
}

/** None of these come while something is dragged. */
const AFTER_DRAGS = ['pointermove', 'keydown'];

/** Part of a view that things can be dropped on. What it does not take goes on to the views around it. */
export class DropZone extends Component<DropZoneProps> {
  static readonly displayName = 'DropZone';
  /**
   * How many elements the drag is over. On its way between two elements within the zone, it enters the
   * one before it leaves the other.
   */
  private depth = 0;

  override componentWillUnmount() {
    this.watchForEnd(false);
  }

  override render() {
    const { shouldAcceptDrop: _, onDrop: _1, onDragStateChange: _2, ...passedOn } = this.props;
    return (
      <div
        {...passedOn}
        onDragOver={event => this.allowDrop(event)}
        onDragEnter={event => this.cross(event, 1)}
        onDragLeave={event => this.cross(event, -1)}
        onDrop={event => this._onDrop(event)}
      />
    );
  }

  /** Also for drops that have landed elsewhere. */
  _onDrop(event: DragEvent): void {
    if (!this.props.shouldAcceptDrop(event)) return;
    event.stopPropagation();
    // A browser would open the file as well.
    event.preventDefault();
    this.endDrag();
    this.props.onDrop?.(event);
  }

  private allowDrop(event: DragEvent) {
    // The editor of messages looks after what is moved within texts, but takes no files.
    const isInEditor = (event.target as Element).closest('[data-slate-editor]');
    if (isInEditor && !this.props.shouldAcceptDrop(event)) return;
    const { effectAllowed } = event.dataTransfer;
    const isOpen = !effectAllowed || effectAllowed === 'all' || effectAllowed === 'uninitialized';
    event.dataTransfer.dropEffect = (isOpen ? 'copy' : effectAllowed) as DataTransfer['dropEffect'];
    event.preventDefault();
  }

  private cross(event: DragEvent, step: 1 | -1) {
    if (!this.props.shouldAcceptDrop(event)) return;
    event.stopPropagation();
    this.depth += step;
    if (this.depth <= 0) {
      this.endDrag();
    } else if (step === 1 && this.depth === 1) {
      this.watchForEnd(true);
      this.props.onDragStateChange?.({ isDropping: true });
    }
  }

  private readonly endDrag = () => {
    this.depth = 0;
    this.watchForEnd(false);
    this.props.onDragStateChange?.({ isDropping: false });
  };

  /** A drag that another program has refused may end without a word. */
  private watchForEnd(isOver: boolean) {
    const change = isOver ? addEventListener : removeEventListener;
    for (const type of AFTER_DRAGS) change(type, this.endDrag, true);
  }
}
