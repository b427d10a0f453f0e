import { expect, it, vi } from 'vitest';
import type { Engine } from '../engine';
import { AskedBodies } from './asked-bodies';
import type { Downloads } from './downloads';

it('answers again when the disk was full', async () => {
  const full = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
  const change = vi.fn().mockImplementationOnce(() => {
    throw full;
  });
  const use = vi.fn(() => Promise.resolve()).mockRejectedValueOnce(full);
  const isHere = (id: string) => id === 'here';
  const engine = {
    store: {
      change,
      message: (id: string) => ({ id }),
      body: (id: string) => (isHere(id) ? 'Text' : undefined),
    },
    places: { of: (messageId: string) => [{ folderId: 'f', uid: 1, messageId }] },
    folders: { get: () => ({ path: 'INBOX' }) },
    server: { use },
    log: { write() {} },
    findMoved: () => Promise.resolve(),
  } as unknown as Engine;
  const downloads = { want: () => Promise.resolve(), start() {} } as unknown as Downloads;
  const bodies = new AskedBodies(engine, downloads);
  bodies.ask(['here', 'on the server']);
  await vi.waitFor(() => {
    bodies.askAgain();
    expect([change, use].map(({ mock }) => mock.calls.length)).toEqual([2, 2]);
  });
});
