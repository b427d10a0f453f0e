import type { CSSProperties } from 'react';
import type { AccountGroup } from '../flux/stores/account-group-store';

/** How the person wants to see a group's name. None for one that looks like any other text. */
export function _nameStyleForGroup({
  color,
  displayStyle = 'normal',
}: Pick<AccountGroup, 'color' | 'displayStyle'>): CSSProperties | undefined {
  const style: CSSProperties = {
    ...(color && { color }),
    ...(displayStyle.includes('bold') && { fontWeight: 700 }),
    ...(displayStyle.includes('italic') && { fontStyle: 'italic' }),
  };
  return Object.keys(style).length > 0 ? style : undefined;
}
