import { withDots } from '../src/intl';

/** One entry of a menu, in the form that templates, windows and the main process share. */
export interface MenuItem {
  label?: string;
  /** For code that looks the item up. */
  id?: string;
  type?: 'separator' | 'checkbox' | 'radio';
  command?: string;
  args?: unknown;
  role?: string;
  /** Absent means yes. */
  enabled?: boolean;
  /** Absent means yes. */
  visible?: boolean;
  checked?: boolean;
  hideWhenDisabled?: boolean;
  /** Goes together with the items that one package has added to it, even when others stay. */
  isOptional?: boolean;
  accelerator?: string;
  submenu?: MenuItem[];
  /** Put there for one of the person's accounts. */
  account?: boolean;
}

export const separator = (id?: string): MenuItem => ({ type: 'separator', ...(id && { id }) });

export const item = (label: string, command: string, more: MenuItem = {}): MenuItem => ({
  label,
  command,
  ...more,
});

/** Asks for something before it acts. */
export const dots = withDots;
