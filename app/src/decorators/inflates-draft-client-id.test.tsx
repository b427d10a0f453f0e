// @vitest-environment jsdom
import { act, createRef } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { InflatesDraftClientId } from './inflates-draft-client-id';

const { sessions, state } = vi.hoisted(() => ({
  sessions: new Map<string, any>(),
  state: { destroyed: [] as unknown[], isSending: false, isElsewhere: false, isPoppedOut: false },
}));

vi.mock('../flux/actions', () => ({
  Actions: { destroyDraft: (draft: object) => state.destroyed.push(draft) },
}));
vi.mock('../flux/stores/draft-store', () => ({
  DraftStore: {
    isSendingDraft: () => state.isSending,
    sessionForClientId: async (id: string) => sessions.get(id),
  },
}));
vi.mock('../flux/stores/drafts/composer-windows', () => ({
  isOpenInOtherWindow: () => state.isElsewhere,
}));
vi.mock('../services/typed-ahead/typed-ahead', () => ({ placeOf: () => null }));
vi.mock('../services/popped-out-drafts', () => ({ isDraftPoppedOut: () => state.isPoppedOut }));

function sessionOf(headerMessageId: string, pristine = true) {
  const session = {
    shown: { headerMessageId, subject: headerMessageId, pristine },
    tell: () => {},
    draft: () => session.shown,
    listen(callback: () => void) {
      session.tell = callback;
      return () => (session.tell = () => {});
    },
    changes: { commit: vi.fn(async () => {}) },
    finishInput: undefined as (() => Promise<void>) | undefined,
  };
  sessions.set(headerMessageId, session);
  return session;
}

const focus = vi.fn();
const Shown = InflatesDraftClientId(({ draft, ref }) => {
  if (ref) ref.current = { focus };
  return <i>{draft.subject}</i>;
});
const later = () => act(async () => void (await new Promise(resolve => setTimeout(resolve))));

beforeEach(() => {
  Object.assign(state, { destroyed: [] });
  for (const name of ['isSending', 'isElsewhere', 'isPoppedOut'])
    Object.assign(state, { [name]: false });
  focus.mockClear();
});
afterEach(removeRendered);

it('shows the draft in each of its states, and another one when asked to', async () => {
  const [first, second] = [sessionOf('one'), sessionOf('two')];
  const wrapper = createRef<InstanceType<typeof Shown>>();
  const ready = vi.fn(() => void wrapper.current!.focus());
  const { container, draw } = render(
    <Shown ref={wrapper} headerMessageId="one" onDraftReady={ready} />,
  );
  expect(container.textContent).toBe('Loading...');
  await later();
  expect([container.textContent, ready.mock.calls.length]).toEqual(['one', 1]);
  expect(focus).toHaveBeenCalledOnce();
  first.shown = { ...first.shown, subject: 'One!' };
  act(() => first.tell());
  expect(container.textContent).toBe('One!');

  draw(<Shown ref={wrapper} headerMessageId="two" onDraftReady={ready} />);
  await later();
  expect(container.textContent).toBe('two');
  expect(first.changes.commit).toHaveBeenCalledOnce();
  expect(second.changes.commit).not.toHaveBeenCalled();
});

it.each([
  ['deletes', {}, true],
  ['keeps', { pristine: false }, false],
  ['keeps', { isSending: true }, false],
  ['keeps', { isElsewhere: true }, false],
  ['keeps', { isPoppedOut: true }, false],
])('%s a draft that is left, with %j', async (_, { pristine = true, ...others }: any, isGone) => {
  Object.assign(state, others);
  const session = sessionOf('one', pristine);
  const { draw } = render(<Shown headerMessageId="one" />);
  await later();
  draw(null);
  await later();
  expect(state.destroyed).toEqual(isGone ? [session.shown] : []);
  expect(session.changes.commit).toHaveBeenCalledOnce();
});

it('keeps a draft in which somebody was typing the first address when they left', async () => {
  const session = sessionOf('one');
  const { draw } = render(<Shown headerMessageId="one" />);
  await later();
  session.finishInput = async () => {
    // Whose it is has to be looked up.
    await new Promise(resolve => setTimeout(resolve));
    session.shown = { ...session.shown, pristine: false };
  };
  draw(null);
  await vi.waitFor(() => expect(session.changes.commit).toHaveBeenCalledTimes(2));
  expect(state.destroyed).toEqual([]);
});
