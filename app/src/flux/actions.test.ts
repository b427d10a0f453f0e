/*
 * Checks that the three scope lists together hold the same actions, under the same names, as
 * `Actions` itself.
 */
import { expect, it } from 'vitest';
import { Actions } from './actions';

it('lists each action once, with its name and how far it travels', () => {
  const { mainWindowActions, globalActions, windowActions, ...byName } = Actions;
  const lists = { main: mainWindowActions, global: globalActions, window: windowActions };
  expect(Object.values(lists).map(list => list.length)).toEqual([20, 6, 68]);
  const listed = Object.entries(lists).flatMap(([scope, list]) =>
    list.map(action => [action.actionName, action, scope, action.scope] as const),
  );
  expect(Object.fromEntries(listed)).toEqual(byName);
  // An action whose own `scope` differs from that of its list would be left over here.
  expect(listed.filter(([, , scope, own]) => scope !== own)).toEqual([]);
});
