import type { MouseEvent, ReactNode } from 'react';

export interface MenuItemProps {
  /** A line between items, or a caption above some of them. */
  readonly divider?: boolean | string;
  readonly content?: ReactNode;
  readonly selected?: boolean;
  readonly checked?: boolean;
  readonly id?: string;
  readonly role?: string;
  /** For menus whose text field says itself which item is active. */
  readonly suppressAriaSelected?: boolean;
  readonly onMouseDown?: (event: MouseEvent) => void;
}

/** One row of a menu. */
export function MenuItem(props: MenuItemProps) {
  const { divider, content, selected = false, checked = false, id, role, onMouseDown } = props;
  if (divider) {
    return <div className="item divider">{typeof divider === 'string' ? divider : null}</div>;
  }
  const saysSelected = role === 'option' && !props.suppressAriaSelected;
  return (
    <div
      id={id}
      role={role}
      aria-selected={saysSelected ? selected : undefined}
      className={['item', selected && 'selected', checked && 'checked'].filter(Boolean).join(' ')}
      onMouseDown={onMouseDown}
    >
      {content}
    </div>
  );
}
MenuItem.displayName = 'MenuItem';

interface MenuNameEmailContentProps {
  readonly name?: string;
  readonly email: string;
}

/** A person in a menu. */
export function MenuNameEmailContent({ name, email }: MenuNameEmailContentProps) {
  if (!name || name === email) return <span className="primary">{email}</span>;
  return (
    <span>
      <span className="primary">{name}</span>
      <span className="secondary">{` (${email})`}</span>
    </span>
  );
}
MenuNameEmailContent.displayName = 'MenuNameEmailContent';
