import type { ReactNode } from 'react';
import { ButtonDropdown } from './button-dropdown';
import { Menu } from './menu';

export interface MultiselectDropdownProps<Item = any> {
  readonly items?: readonly Item[];
  readonly itemKey?: (item: Item) => string;
  readonly itemContent?: (item: Item) => ReactNode;
  readonly itemChecked: (item: Item) => boolean;
  readonly onToggleItem?: (item: Item) => void;
  readonly buttonText?: string;
  readonly attachment?: string;
}

const noText = () => '';
const none: readonly never[] = [];

/** A button with a list in which any number of items can be ticked. */
export function MultiselectDropdown<Item>(props: MultiselectDropdownProps<Item>) {
  const { items = none, itemKey = noText, itemContent, itemChecked, onToggleItem } = props;
  const { buttonText = '', attachment } = props;
  return (
    <ButtonDropdown
      className="btn-multiselect"
      primaryItem={<span>{buttonText}</span>}
      attachment={attachment}
      menu={
        <Menu<Item>
          items={items}
          itemKey={itemKey}
          itemContent={item => itemContent?.(item)}
          itemChecked={itemChecked}
          onSelect={onToggleItem}
        />
      }
    />
  );
}
MultiselectDropdown.displayName = 'MultiselectDropdown';
