import type { ReactNode } from 'react';

interface MetricContainerProps {
  readonly name: string;
  readonly children: ReactNode;
}

export function MetricContainer({ name, children }: MetricContainerProps) {
  return (
    <figure className="metric">
      {children}
      <figcaption>{name}</figcaption>
    </figure>
  );
}
MetricContainer.displayName = 'MetricContainer';
