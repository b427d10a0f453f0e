interface RecurringIconProps {
  /** In pixels. */
  readonly size?: number;
}

/** Marks an event that repeats, in the colour of its text. */
export const RecurringIcon = ({ size = 11 }: RecurringIconProps) => (
  <span className="recurring-icon" style={{ width: size, height: size }} />
);
