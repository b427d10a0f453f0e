import { Component } from 'react';
import { isEqualReact } from '../flux/models/utils/equality';
import { localized } from '../intl';
import { DropZone } from './drop-zone';
import { EXPAND_AFTER_MS, type OutlineItem } from './outline-item';
import { pressKeyInTree } from './outline-keyboard';
import { OutlineViewItem } from './outline-view-item';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';

export interface OutlineViewProps {
  readonly title?: string;
  readonly items?: readonly OutlineItem[];
  readonly collapsed?: boolean;
  /** With it, the section can be closed. It gets these properties. */
  readonly onCollapseToggled?: (section: any) => void;
  /** With it, entries can be added. */
  readonly onItemCreated?: (name: string) => void;
  readonly iconName?: string;
  readonly titleColor?: string;
}

interface OutlineViewState {
  readonly showCreateInput: boolean;
}

const none: readonly never[] = [];

/** A heading and a tree of entries. */
export class OutlineView extends Component<OutlineViewProps, OutlineViewState> {
  static readonly displayName = 'OutlineView';
  override state: OutlineViewState = { showCreateInput: false };
  private expansion: ReturnType<typeof setTimeout> | undefined;

  override shouldComponentUpdate(props: OutlineViewProps, state: OutlineViewState) {
    return !isEqualReact(props, this.props) || !isEqualReact(state, this.state);
  }

  override componentWillUnmount() {
    clearTimeout(this.expansion);
  }

  override render() {
    return (
      <div className="outline-view umbrine-outline-view">
        {this.renderHeading()}
        {this.props.collapsed ? <span /> : this.renderTree()}
      </div>
    );
  }

  private renderHeading() {
    const { title = '', titleColor, collapsed, onItemCreated, onCollapseToggled } = this.props;
    return (
      <DropZone
        className="heading"
        shouldAcceptDrop={() => true}
        onDrop={() => {}}
        onDragStateChange={({ isDropping }) => this.hover(isDropping)}
      >
        <span className="text" dir="auto" title={title}>
          {titleColor && <span className="title-color" style={{ backgroundColor: titleColor }} />}
          {title}
        </span>
        {onItemCreated && !collapsed && (
          <span
            className="add-item-button"
            aria-label={localized('Add item to %@', title)}
            // The field for the new entry would lose the focus, close, and be opened again.
            onMouseDown={event => event.preventDefault()}
            {...pressable(() => this.toggleCreateInput())}
          >
            <RetinaImg name="icon-sidebar-addcategory.png" mode={RetinaImg.Mode.ContentIsMask} />
          </span>
        )}
        {onCollapseToggled && (
          <span
            className="collapse-button"
            aria-expanded={!collapsed}
            aria-label={collapsed ? localized('Expand %@', title) : localized('Collapse %@', title)}
            {...pressable(() => this.toggleCollapsed())}
          >
            {collapsed ? localized('Show') : localized('Hide')}
          </span>
        )}
      </DropZone>
    );
  }

  private renderTree() {
    const { title = '', items = none } = this.props;
    const isAnySelected = items.some(item => item.selected);
    return (
      <div role="tree" aria-label={title} onKeyDown={pressKeyInTree}>
        {this.state.showCreateInput && <OutlineViewItem item={this.itemToCreate()} />}
        {items.map((item, index) => (
          <OutlineViewItem
            key={item.id}
            item={item}
            isFirst={index === 0 && !isAnySelected}
            sectionTitle={index === 0 ? title : undefined}
          />
        ))}
      </div>
    );
  }

  private itemToCreate(): OutlineItem {
    const { title = '', iconName } = this.props;
    return {
      id: `add-item-${title}`,
      name: '',
      children: [],
      editing: true,
      iconName,
      inputPlaceholder: localized('Create new item'),
      onEdited: (_item, name) => this.props.onItemCreated?.(name),
      onInputCleared: () => this.setState({ showCreateInput: false }),
    };
  }

  private toggleCreateInput() {
    this.setState(({ showCreateInput }) => ({ showCreateInput: !showCreateInput }));
  }

  private toggleCollapsed() {
    this.props.onCollapseToggled?.(this.props);
  }

  private hover(isDropping: boolean) {
    clearTimeout(this.expansion);
    if (isDropping && this.props.collapsed) {
      this.expansion = setTimeout(() => this.toggleCollapsed(), EXPAND_AFTER_MS);
    }
  }
}
