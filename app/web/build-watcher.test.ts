// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

const form = vi.hoisted(() => ({ isUnsaved: false, mayGo: vi.fn(async () => false) }));
vi.mock('../src/services/unsaved-forms', () => ({ hasUnsavedForm: () => form.isUnsaved }));
vi.mock('../src/services/discarded-changes', () => ({ mayDiscardChanges: form.mayGo }));

const HOUR = 60 * 60 * 1000;

it('makes way for a new build when nobody looks or writes, and else asks', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('__QUENBY_BUILD__', 'old');
  const replace = vi.fn();
  vi.stubGlobal('location', { pathname: '/', search: '?a', replace });
  let deployed = 'old';
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({ build: deployed })),
  );
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const look = (isAway: boolean) => {
    hidden.mockReturnValue(isAway);
    document.dispatchEvent(new Event('visibilitychange'));
    return vi.advanceTimersByTimeAsync(0);
  };
  const notices = () => document.querySelectorAll('.quenby-update-notice').length;
  const { startBuildWatcher } = await import('./build-watcher');
  const { unloading } = await import('../src/environment/browser/page-leaving');
  startBuildWatcher();

  await vi.advanceTimersByTimeAsync(HOUR);
  await look(true);
  expect({ notices: notices(), loads: replace.mock.calls.length }).toEqual({
    notices: 0,
    loads: 0,
  });

  deployed = 'new';
  await look(false);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(notices()).toBe(1);

  for (const attribute of ['class="composer-inner-wrap"', 'class="fixed-popover"', 'data-isform']) {
    document.body.insertAdjacentHTML('beforeend', `<div ${attribute}></div>`);
    await look(true);
    expect(replace).not.toHaveBeenCalled();
    document.body.lastElementChild!.remove();
  }
  form.isUnsaved = true;
  await look(true);
  expect(replace).not.toHaveBeenCalled();
  form.isUnsaved = false;

  let isDelivering = true;
  unloading.addUnloadCallback(() => !isDelivering);
  await look(true);
  expect(replace).not.toHaveBeenCalled();
  isDelivering = false;
  await look(true);
  expect(replace).toHaveBeenCalledWith('/?a');

  const save = vi.fn(() => true);
  unloading.addUnloadCallback(save);
  const button = document.querySelector<HTMLElement>('.quenby-update-notice button')!;
  form.isUnsaved = true;
  button.click();
  await vi.advanceTimersByTimeAsync(0);
  expect([form.mayGo, save].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
  form.isUnsaved = false;
  button.click();
  await vi.advanceTimersByTimeAsync(0);
  expect([save, replace].map(({ mock }) => mock.calls.length)).toEqual([1, 2]);
});
