import type { ReactNode } from 'react';

interface EventPropertyRowProps {
  readonly label: string;
  readonly className?: string;
  readonly onClick?: () => void;
  readonly children: ReactNode;
}

/** One property in the editor of an event: its name, and what it is. */
export function EventPropertyRow({ label, className, onClick, children }: EventPropertyRowProps) {
  return (
    <div
      className={['event-property-row', className].filter(Boolean).join(' ')}
      role="group"
      aria-label={label.replace(/:$/, '')}
      onClick={onClick}
    >
      <span className="event-property-label">{label}</span>
      <div className="event-property-value">{children}</div>
    </div>
  );
}
