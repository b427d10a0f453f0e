// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { showBootFailure } from './boot-failure';

it('shows and copies why a window could not start, without any part of the client', async () => {
  const [send, invoke] = [vi.fn(), vi.fn(async () => {})];
  const boot = { app: { developerToolsAvailable: false } };
  Object.assign(window, { quenbyHost: { boot, send, invoke } });
  vi.spyOn(console, 'error').mockReturnValue();
  const error = new Error('The settings are <b>empty</b>');
  showBootFailure(error);
  expect(send).toHaveBeenCalledWith('call-window-method', 'show');
  expect(document.body.textContent).toContain('Quenby failed to start.');
  expect(document.querySelector('pre')!.textContent).toBe(error.stack);
  const button = document.querySelector('button')!;
  button.click();
  await vi.waitFor(() => expect(button.textContent).toBe('Copied'));
  expect(invoke).toHaveBeenCalledWith('clipboard:write-text', error.stack);
});
