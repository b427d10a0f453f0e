import type { ReactNode } from 'react';

interface SectionProps {
  readonly title: string;
  readonly children?: ReactNode;
}

/** A band of the page with its name. */
export function Section({ title, children }: SectionProps) {
  return (
    <section className="settings-section">
      <h6>{title}</h6>
      <div className="settings">{children}</div>
    </section>
  );
}

/** One of several parts that stand beside each other in a band. */
export function Column({ title, children }: SectionProps) {
  return (
    <div className="column">
      <h6>{title}</h6>
      <div className="settings">{children}</div>
    </div>
  );
}
