import { beforeEach, expect, it, vi } from 'vitest';
import { DatabaseObjectRegistry } from '../registries/database-object-registry';
import { LazyHub } from './lazy-hub';

let hub: LazyHub;
beforeEach(() => {
  hub = new LazyHub('quenby-exports');
});

it('loads a module when its name is first read, and then never again', () => {
  const load = vi.fn(() => 'a store');
  hub.lazyLoad('DraftStore', load);
  expect(Object.keys(hub.members)).toEqual(['DraftStore']);
  expect(load).not.toHaveBeenCalled();
  expect([hub.members.DraftStore, hub.members.DraftStore]).toEqual(['a store', 'a store']);
  expect(load).toHaveBeenCalledOnce();
});

it('tries again after a module that failed, or was not ready yet', () => {
  const load = vi.fn(() => 'a store' as string | undefined);
  load.mockImplementationOnce(() => {
    throw new Error('broken');
  });
  load.mockReturnValueOnce(undefined);
  hub.lazyLoad('DraftStore', load);
  expect(() => hub.members.DraftStore).toThrow('broken');
  expect(hub.members.DraftStore).toBeUndefined();
  expect(hub.members.DraftStore).toBe('a store');
});

it('knows the classes of stored objects by name before any of them is there', () => {
  class Letter {}
  const load = vi.fn(() => Letter);
  hub.lazyLoadAndRegister('Letter', load);
  expect(DatabaseObjectRegistry.isInRegistry('Letter')).toBe(true);
  expect(load).not.toHaveBeenCalled();
  expect(DatabaseObjectRegistry.get('Letter')).toBe(Letter);
});

it('refuses a second module of the same name', () => {
  hub.lazyLoad('DraftStore', () => 1);
  expect(() => hub.lazyLoad('DraftStore', () => 2)).toThrow(
    'Fatal error: Duplicate entry in quenby-exports: DraftStore',
  );
});
