// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { mayFormsGo, useUnsavedForm } from './unsaved-forms';

const { ask, tell } = vi.hoisted(() => ({ ask: vi.fn(), tell: vi.fn() }));
vi.mock('./discarded-changes', () => ({ mayDiscardChanges: ask }));
vi.mock('../platform/application-requests', () => ({ tellApplication: tell }));
vi.mock('../platform', () => ({
  appBridge: { isApplicationQuitting: () => false },
  isBrowser: () => false,
}));
afterEach(removeRendered);

function Form({ isUnsaved }: { readonly isUnsaved: boolean }) {
  useUnsavedForm(isUnsaved);
  return null;
}

it('keeps a window until the person gives up what they have typed', async () => {
  const whenDiscarded = vi.fn();
  render(<Form isUnsaved={false} />);
  expect(mayFormsGo(whenDiscarded)).toBe(true);
  render(<Form isUnsaved />);
  expect(tell).toHaveBeenLastCalledWith('application:unsaved-form', true);
  for (const mayDiscard of [false, true]) {
    ask.mockResolvedValue(mayDiscard);
    expect(mayFormsGo(whenDiscarded)).toBe(false);
    await vi.waitFor(() => expect(ask.mock.settledResults.at(-1)?.type).toBe('fulfilled'));
    await Promise.resolve();
    expect(whenDiscarded).toHaveBeenCalledTimes(mayDiscard ? 1 : 0);
  }
  // The page is asked again when its stores have done their work.
  expect(mayFormsGo(whenDiscarded)).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});
