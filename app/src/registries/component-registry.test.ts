/*
 * Checks where registered components are found again, when listeners hear of it and which
 * registrations are refused. The module exports one store for the whole program, so each test
 * loads it afresh and then registers the same four components. The expected lists follow the order
 * of those registrations.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { ComponentDescriptor, RegisteredComponent } from './component-registry';

/**
 * The store knows components by `displayName` but compares the functions themselves, so a second
 * `component('Reply')` is a different component with a name already taken.
 */
const component = (displayName: string) =>
  Object.assign(() => null, { displayName }) as RegisteredComponent;
const Reply = component('Reply');
const Archive = component('Archive');
const Badge = component('Badge');
const Sidebar = component('Sidebar');
const threadList = { id: 'ThreadList' };

let ComponentRegistry: typeof import('./component-registry').ComponentRegistry;

beforeEach(async () => {
  vi.useFakeTimers();
  // Without this the import below would give the former test's store, with its entries and
  // listeners.
  vi.resetModules();
  ({ ComponentRegistry } = await import('./component-registry'));
  ComponentRegistry.register(Reply, { role: 'Toolbar' })
    .register(Archive, { roles: ['Toolbar', 'Row'], mode: 'list' })
    .register(Badge, { role: 'Row', location: threadList })
    .register(Sidebar, { location: threadList, modes: ['split'] });
});

// An entry without modes fits every mode, so Reply is found for "split" and Archive is not. An
// entry without a role or location is left out as soon as one is asked for. `role` wins over
// `roles`, so the third case asks for "Row" alone.
it.each<[ComponentDescriptor, RegisteredComponent[]]>([
  [{ role: 'Toolbar' }, [Reply, Archive]],
  [{ role: 'Toolbar', mode: 'split' }, [Reply]],
  [{ role: 'Row', roles: ['Toolbar'] }, [Archive, Badge]],
  [{ mode: 'list' }, [Reply, Archive, Badge]],
  [{ location: threadList }, [Badge, Sidebar]],
  [{ location: threadList, role: 'Row' }, [Badge]],
  [{ location: { id: 'ThreadList' }, role: 'Toolbar' }, []],
])('finds for %j what belongs there', (descriptor, found) => {
  expect(ComponentRegistry.findComponentsMatching(descriptor)).toEqual(found);
});

it('answers anew after each change, whatever callers do to an earlier answer', () => {
  // Emptying this list must not reach the remembered answer, from which the next call is served.
  ComponentRegistry.findComponentsMatching({ role: 'Row' }).length = 0;
  expect(ComponentRegistry.findComponentsMatching({ role: 'Row' })).toEqual([Archive, Badge]);
  ComponentRegistry.unregister(Badge);
  // Registering again replaces all that was said before: Archive loses "Toolbar" and its mode.
  ComponentRegistry.register(Archive, { role: 'Row' });
  expect(ComponentRegistry.findComponentsMatching({ role: 'Row' })).toEqual([Archive]);
  expect(ComponentRegistry.findComponentsMatching({ role: 'Toolbar' })).toEqual([Reply]);
});

it('tells its listeners once of many registrations', () => {
  const told = vi.fn();
  ComponentRegistry.listen(told);
  // The registrations from `beforeEach` are still waiting for their notice, so a listener that
  // joins now hears it.
  vi.advanceTimersByTime(16);
  expect(told).toHaveBeenCalledOnce();
  ComponentRegistry.toggleComponentRegions();
  expect(told).toHaveBeenCalledTimes(2);
});

it.each([
  ['`options`', Reply, undefined],
  ['a component', undefined, { role: 'Row' }],
  ['displayName', () => null, { role: 'Row' }],
  ['`role` or `location`', Reply, { mode: 'list' }],
  ['different component', component('Reply'), { role: 'Row' }],
])('refuses a registration because of %s', (fault, added, descriptor) => {
  expect(() => ComponentRegistry.register(added as never, descriptor as never)).toThrow(fault);
  // The checks come before any change to the store, so the first Reply keeps its name.
  expect(ComponentRegistry.findComponentByName('Reply')).toBe(Reply);
});
