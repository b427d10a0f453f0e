import { createRoot } from 'react-dom/client';
import { ScrollRegion } from '../../app/src/components/scroll-region';

/** What has been clicked, by its number. */
export const clicked: number[] = [];

/** A hundred fields below each other, of which a few are in view. */
export function show(): void {
  const root = document.createElement('div');
  Object.assign(root.style, { position: 'relative', height: '300px' });
  document.body.replaceChildren(root);
  createRoot(root).render(
    <ScrollRegion style={{ height: '100%' }}>
      {Array.from({ length: 100 }, (_, number) => (
        <input
          key={number}
          aria-label={`Field ${number}`}
          style={{ display: 'block', height: 40 }}
          onClick={() => clicked.push(number)}
        />
      ))}
    </ScrollRegion>,
  );
}
