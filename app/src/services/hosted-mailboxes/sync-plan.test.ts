/*
 * Feeds planSync small sets of accounts, links and listed mailboxes, and compares the plan in
 * shortened form: links as "localId serverId", additions as the service's ids, removals as local
 * ids.
 */
import { expect, it } from 'vitest';
import { planSync } from './sync-plan';

const hosted = (accountId: string, emailAddress = `${accountId}@example.org`) => ({
  accountId,
  emailAddress,
});
const local = (id: string, emailAddress: string, kestovaHosted = true) => ({
  id,
  emailAddress,
  kestovaHosted,
});
/**
 * Its capitals differ from those of hosted('ann'), so the two match only while case is ignored.
 */
const ann = local('1', 'Ann@Example.org');

// The last column names just the parts that are not empty. In the third row the linked id "a" is
// still listed, so the new address neither adds nor removes anything.
it.each([
  ['one given to the person', [], {}, [hosted('ann')], { add: ['ann'] }],
  ['one taken from the person', [ann], { 1: 'ann' }, [], { remove: ['1'] }],
  ['one that has changed its address', [ann], { 1: 'a' }, [hosted('a', 'anna@example.org')], {}],
  ['one that was added without a link', [ann], {}, [hosted('ann')], { link: ['1 ann'] }],
  ['one set up by hand', [local('1', 'ann@example.org', false)], {}, [hosted('ann')], {}],
  ['one set up by hand since', [local('1', 'ann@example.org', false)], { 1: 'ann' }, [], {}],
  ['one that the person has removed here', [], {}, [hosted('unwanted')], {}],
  ['accounts that never were the service’s', [ann, local('2', 'b@x.org', false)], {}, [], {}],
])('plans for %s', (_case, accounts, links, server, expected) => {
  const { link, add, remove } = planSync(accounts, links as Record<string, string>, server, [
    'unwanted',
  ]);
  expect({
    link: link.map(({ localId, serverId }) => `${localId} ${serverId}`),
    add: add.map(({ accountId }) => accountId),
    remove,
  }).toEqual({ link: [], add: [], remove: [], ...expected });
});
