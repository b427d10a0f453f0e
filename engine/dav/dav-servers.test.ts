import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { Engine } from '../engine';
import { DavServers } from './dav-servers';
import { findHome } from './find-homes';

vi.mock('./find-homes', { spy: true });

let opened: Awaited<ReturnType<typeof newLocalMail>>;
beforeEach(async () => {
  opened = await newLocalMail();
  vi.mocked(findHome).mockReset().mockResolvedValue(null);
});
afterEach(() => opened.remove());

it('believes that there is no server only while the mail server is there', async () => {
  const line = { isUp: false, lossCount: 0, once: async () => {} };
  const serversFor = (davUrl: string) => {
    const account = { ...opened.mail.account, davUrl };
    return new DavServers({ account, state: opened.state, server: line } as unknown as Engine);
  };
  const look = () => serversFor('').server('calendars');
  await expect(look()).rejects.toThrow('mail server');

  line.isUp = true;
  vi.mocked(findHome).mockImplementationOnce(async () => {
    line.lossCount += 1;
    return null;
  });
  await expect(look()).rejects.toThrow('mail server');

  expect(await look()).toBeNull();
  expect(await look()).toBeNull();
  expect(findHome).toHaveBeenCalledTimes(3);

  // Until the settings name one.
  await serversFor('https://dav.example.org/').server('calendars');
  expect(findHome).toHaveBeenCalledTimes(4);
});
