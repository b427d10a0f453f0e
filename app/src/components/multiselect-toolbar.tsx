import { Component, useEffect, useMemo, type ReactNode } from 'react';
import { isEqualReact } from '../flux/models/utils/equality';
import { localized } from '../intl';
import { closeByGoingBack } from '../platform/back-button';
import { LeavingPart } from './leaving-part';
import { selectionLabel } from './selection-label';
import { useLeavingItems } from './use-leaving-items';

export interface MultiselectToolbarProps {
  readonly selectionCount: number;
  /** "thread", "draft": what is selected. */
  readonly collection: string;
  /** The buttons that act on the selection. */
  readonly toolbarElement: ReactNode;
  readonly onClearSelection: () => void;
}

const TRANSITION_MS = 200;

/** Lies over a sheet's toolbar while items are selected, with what can be done to them. */
export class MultiselectToolbar extends Component<MultiselectToolbarProps> {
  static readonly displayName = 'MultiselectToolbar';

  override shouldComponentUpdate(next: MultiselectToolbarProps) {
    return !isEqualReact(next, this.props);
  }

  override render() {
    return <SelectionBar {...this.props} onClearSelection={() => this.props.onClearSelection()} />;
  }
}

function SelectionBar(props: MultiselectToolbarProps) {
  const { selectionCount, collection, toolbarElement, onClearSelection } = props;
  const isSelecting = selectionCount > 0;
  useEffect(() => (isSelecting ? closeByGoingBack(onClearSelection) : undefined), [isSelecting]);
  const layers = useMemo(
    () =>
      selectionCount > 0
        ? [{ key: 'selection', label: selectionLabel(selectionCount, collection), toolbarElement }]
        : [],
    [selectionCount, collection, toolbarElement],
  );
  return (
    <div className="selection-bar">
      {useLeavingItems(layers, TRANSITION_MS).map(({ key, label, isLeaving, ...layer }) => (
        <LeavingPart
          key={key}
          className={`absolute ${transitionClasses(isLeaving)}`}
          isLeaving={isLeaving}
        >
          <div className="inner">
            {layer.toolbarElement}
            <div className="centered">{label}</div>
            <button className="btn btn-toolbar" style={{ order: 100 }} onClick={onClearSelection}>
              {localized('Clear Selection')}
            </button>
          </div>
        </LeavingPart>
      ))}
    </div>
  );
}

function transitionClasses(isLeaving: boolean): string {
  const name = `selection-bar-absolute-${isLeaving ? 'exit' : 'enter'}`;
  return `${name} ${name}-active`;
}
