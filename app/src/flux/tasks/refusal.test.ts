import { expect, it, vi } from 'vitest';
import { tellOfRefusal } from './refusal';

it('tells once of a password that nothing gets through with', async () => {
  let close = () => {};
  const showErrorDialog = vi.fn(() => new Promise<void>(resolve => (close = resolve)));
  vi.stubGlobal('AppEnv', { showErrorDialog });
  const refusal = { key: 'login-refused', debuginfo: 'The login was refused' };
  for (let count = 0; count < 50; count++) tellOfRefusal('Not saved', refusal);
  expect(showErrorDialog.mock.calls).toEqual([
    [
      { title: 'Not saved', message: expect.stringContaining('username and password') },
      expect.anything(),
    ],
  ]);
  close();
  await Promise.resolve();
  tellOfRefusal('Not saved', { key: 'refused', debuginfo: 'Quota exceeded' });
  expect(showErrorDialog).toHaveBeenLastCalledWith(
    { title: 'Not saved', message: 'Quota exceeded' },
    expect.anything(),
  );
});
