// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import type { Draft } from './draft-props';
import { SendActionButton } from './send-action-button';

const store = vi.hoisted(() => ({ isSending: false, tell: () => {} }));
vi.mock('quenby-exports', () => ({
  Actions: { sendDraft: () => (store.isSending = true) },
  DraftStore: {
    isSendingDraft: () => store.isSending,
    listen: (listener: () => void) => {
      store.tell = listener;
      return () => {};
    },
  },
  SendActionsStore: {
    listen: () => () => {},
    orderedSendActionsForDraft: () => [{ configKey: 'send', title: 'Send' }],
  },
  localized: (text: string) => text,
}));
vi.mock('quenby-component-kit', () => ({
  ButtonDropdown: ({ primaryItem, primaryClick }: any) => (
    <button onClick={primaryClick}>{primaryItem}</button>
  ),
  Menu: () => null,
  RetinaImg: Object.assign(() => null, { Mode: {} }),
}));
afterEach(removeRendered);

it('shows from the first moment that the message is being sent, until that has failed', async () => {
  vi.stubGlobal('AppEnv', { config: { get: () => false } });
  let endCheck = (_isValid: boolean) => {};
  const check = new Promise<boolean>(resolve => (endCheck = resolve));
  const draft = { headerMessageId: 'lunch@example.org' } as Draft;
  const { container } = render(<SendActionButton draft={draft} isValidDraft={() => check} />);
  const isBusy = () => container.querySelector('[aria-busy=true]') !== null;
  expect(isBusy()).toBe(false);
  act(() => container.querySelector('button')!.click());
  expect(isBusy()).toBe(true);
  await act(async () => endCheck(true));
  expect([store.isSending, isBusy()]).toEqual([true, true]);
  store.isSending = false;
  act(() => store.tell());
  expect(isBusy()).toBe(false);
});
