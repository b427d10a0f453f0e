import type { ReactNode } from 'react';

interface SettingsSectionProps {
  readonly title: string;
  /** One below the other. */
  readonly children?: ReactNode;
}

/** Settings of one subject, with its name beside them. Narrow windows have it above them. */
export function SettingsSection({ title, children }: SettingsSectionProps) {
  return (
    <section className="settings-section">
      <h6>{title}</h6>
      <div className="settings">{children}</div>
    </section>
  );
}
