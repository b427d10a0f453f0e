// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Folder } from '../../../src/flux/models/folder';
import { Thread } from '../../../src/flux/models/thread';
import { SnoozeMailLabel } from './snooze-mail-label';

vi.mock('quenby-exports', async () => ({
  DateUtils: await import('../../../src/date-utils'),
  FocusedPerspectiveStore: { current: () => ({ categories: () => [snoozed] }) },
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/mail-label')),
  ...(await import('../../../src/components/retina-img')),
  useWrittenDates() {},
}));

const snoozed = new Folder({ id: 'f', role: 'snoozed', path: 'Quenby/Snoozed' });

afterEach(removeRendered);

it('says when a conversation comes back, also after it was put off anew', () => {
  vi.stubGlobal('AppEnv', { config: { get: () => false } });
  const until = (day: number) => {
    const thread = new Thread({ id: 't', accountId: 'ann', folders: [snoozed] });
    vi.spyOn(thread, 'metadataForPluginId').mockReturnValue({
      expiration: new Date(2027, 0, day, 9),
    } as never);
    return <SnoozeMailLabel thread={thread} />;
  };
  const { container, draw } = render(until(6));
  expect(container.textContent).toMatch(/Jan.* 6/);
  draw(until(8));
  expect(container.textContent).toMatch(/Jan.* 8/);
});
