import { RetinaImg } from 'quenby-component-kit';

interface RecurringIconProps {
  /** In pixels. */
  readonly size?: number;
}

/** Marks an event that repeats. */
export function RecurringIcon({ size = 11 }: RecurringIconProps) {
  return (
    <RetinaImg
      className="recurring-icon"
      name="event-repeats.png"
      mode={RetinaImg.Mode.ContentIsMask}
      style={{ width: size, height: size }}
    />
  );
}
