// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Message } from '../../../src/flux/models/message';
import { UnsubscribeHeader } from './unsubscribe-header';

const { performOneClickUnsubscribe } = vi.hoisted(() => ({ performOneClickUnsubscribe: vi.fn() }));
vi.mock('./unsubscribe-service', () => ({ performOneClickUnsubscribe }));
vi.mock('quenby-exports', async () => ({ ...(await import('../../../src/intl')) }));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/pressable')),
  RetinaImg: Object.assign(() => null, { Mode: {} }),
}));
afterEach(removeRendered);

it('says what became of it, and tries again', async () => {
  const option = { type: 'https', uri: 'https://list.example' } as const;
  const props = { option, method: 'one-click', message: new Message() } as const;
  const { container } = render(<UnsubscribeHeader {...props} />);
  const press = () => act(async () => container.querySelector('a')!.click());
  const answers: ((result: object) => void)[] = [];
  performOneClickUnsubscribe.mockImplementation(() => new Promise(done => answers.push(done)));

  await press();
  expect(container.textContent).toBe('Unsubscribing...');
  expect(container.querySelector('a')).toBe(null);
  await act(async () => answers[0]!({ success: false, error: 'Server returned 404' }));
  expect(container.textContent).toBe('Unsubscribe failedTry again');
  await press();
  expect(container.textContent).toBe('Unsubscribe');
  await press();
  await act(async () => answers[1]!({ success: true }));
  expect(container.textContent).toBe('Unsubscribed');
  expect(performOneClickUnsubscribe).toHaveBeenCalledTimes(2);
});
