import type { MouseEvent } from 'react';

interface DisclosureTriangleProps {
  /** Without, it keeps its place, so that names line up. */
  readonly visible?: boolean;
  readonly collapsed?: boolean;
  readonly onCollapseToggled?: (event: MouseEvent) => void;
}

/** Shows whether there is more below, and opens or closes it. */
export function DisclosureTriangle(props: DisclosureTriangleProps) {
  const { visible, collapsed, onCollapseToggled } = props;
  const classes = ['disclosure-triangle', visible && 'visible', collapsed && 'collapsed'];
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      aria-hidden="true"
      onClick={onCollapseToggled}
    >
      <div />
    </div>
  );
}
DisclosureTriangle.displayName = 'DisclosureTriangle';
