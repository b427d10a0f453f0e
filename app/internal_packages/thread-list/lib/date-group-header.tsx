import { localized } from 'quenby-exports';
import { pressable } from 'quenby-component-kit';
import type { SyntheticEvent } from 'react';
import { ChevronGlyph } from './glyphs';
import { ThreadExpansion } from './thread-expansion';

interface DateGroupHeaderProps {
  readonly label: string;
  readonly collapsed: boolean;
}

/** Stands above the first conversation of a date group, and closes the group. */
export function DateGroupHeader({ label, collapsed }: DateGroupHeaderProps) {
  const toggle = (event: SyntheticEvent) => {
    event.stopPropagation();
    ThreadExpansion.toggleGroup(label);
  };
  return (
    <div
      {...pressable(toggle)}
      className={collapsed ? 'date-group-header collapsed' : 'date-group-header'}
      tabIndex={-1}
      aria-expanded={!collapsed}
      title={collapsed ? localized('Show all messages') : localized('Collapse conversation')}
    >
      <ChevronGlyph
        size={12}
        className="date-group-chevron"
        direction={collapsed ? 'right' : 'down'}
      />
      <span className="date-group-label">{label}</span>
    </div>
  );
}
