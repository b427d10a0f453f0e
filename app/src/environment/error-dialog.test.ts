// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { showErrorDialog } from './error-dialog';

/**
 * Mock factories are moved above the other statements, so what they use has to be hoisted with
 * them.
 */
const openModal = vi.hoisted(() => vi.fn());
vi.mock('../flux/actions', () => ({ Actions: { openModal } }));
vi.mock('../platform/application-requests', () => ({}));
// Index 1 is the second button, Show Detail, which is there because the call passes a detail.
vi.mock('../platform/dialog-bridge', () => ({
  dialogBridge: { showMessageBox: async () => ({ response: 1 }) },
}));

it('lets others go on once the person has read the details', async () => {
  const told = vi.fn();
  const telling = showErrorDialog('Not sent to all', { detail: 'Ben is away' }).then(told);
  await vi.waitFor(() => expect(openModal).toHaveBeenCalledOnce());
  // The modal receives a ready element, so the test can render it without any modal around it.
  const { container } = render(openModal.mock.calls[0]![0].component);
  expect(container.querySelector('textarea')!.value).toBe('Ben is away');
  expect(told).not.toHaveBeenCalled();
  removeRendered();
  await telling;
});
