// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../../testing/render';
import type { Account } from '../../../../../src/flux/models/account';
import type { FilterServerState } from '../../../../../src/sieve/filter-server';
import { ServerMailRules } from './server-mail-rules';

/**
 * Mock factories are lifted above the imports, so the two functions they hand out have to be
 * created in a hoisted block. As plain constants they would not exist yet when a factory runs.
 */
const { filterServerFor, importServerRules } = vi.hoisted(() => ({
  filterServerFor: vi.fn(),
  importServerRules: vi.fn(),
}));
// The controls are the real ones, so a click in a test passes through the same press handling as
// in the program.
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../../../src/components/disclosure-triangle')),
  ...(await import('../../../../../src/components/pressable')),
  ...(await import('../../../../../src/components/retina-img')),
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../../src/intl')),
  ...(await import('../../../../../src/sieve/script-summary')),
  // Counts the BEGIN marks, so a script of two filters yields the "(2)" that the first test looks
  // for on the import button.
  countImportable: (script: string) => ({ importable: script.match(/BEGIN/g)?.length ?? 0 }),
  filterServerFor,
  importServerRules,
  // The message alone decides: 'No such server' means an account without filters, while anything
  // else, such as 'HTTP 502', counts as a failure.
  isWithoutFilters: ({ message }: Error) => message === 'No such server',
  NoFilterServer: class {},
  // Read at each call, so a test can set the error between two renders.
  sieveStatusForAccount: () => ({ lastError: rulesError }),
  Platform: { isBrowser: () => false },
}));

let failure: string;
let rulesError: string | null;
let states: Record<string, Partial<FilterServerState>>;
beforeEach(() => {
  rulesError = null;
  // Looks the account up when called, so a test can change the server's state midway. An id
  // without a state rejects with the current failure; an empty state stands for a server without
  // scripts.
  filterServerFor.mockImplementation(async ({ id }: Account) => {
    if (!states[id]) throw new Error(failure);
    return { state: async () => ({ activeScript: '', inactiveScripts: [], ...states[id] }) };
  });
});
afterEach(removeRendered);

const account = (id: string) => ({ id, emailAddress: `${id}@example.org` }) as Account;
/**
 * Without a second argument this starts a fresh root. Passing the earlier one redraws in the same
 * place, as when the person changes to another account.
 */
const show = async (id: string, shown = render(<div />)) => {
  await act(async () => shown.draw(<ServerMailRules account={account(id)} />));
  return shown;
};

it('shows what runs on the server, and takes over what a webmail has there', async () => {
  const filter = (name: string) => `/*\nBEGIN:FILTER:${name}*/\nfileinto "${name}";\n`;
  states = {
    ann: { activeScript: filter('Work') + filter('Play'), inactiveScripts: ['away'] },
    ben: { inactiveScripts: ['away'] },
  };
  const shown = await show('ann');
  const { container } = shown;
  const press = (name: string) =>
    act(async () => {
      const controls = [...container.querySelectorAll<HTMLElement>('button, a')];
      // Part of the text is enough, and the first match in document order is pressed.
      controls.find(each => each.textContent!.includes(name))!.click();
    });
  const opened = () => [...container.querySelectorAll('pre')].map(each => each.textContent);
  expect(container.textContent).toContain('not active: away');
  await press('Work');
  await press('Play');
  // Just one text is open: opening Play has closed Work.
  expect(opened()).toEqual([expect.stringContaining('fileinto "Play";')]);

  let finish!: (result: object) => void;
  // The import stays pending until the test calls finish, which leaves time to see the running
  // state.
  importServerRules.mockReturnValue(new Promise(resolve => (finish = resolve)));
  await press('Import & manage in Quenby (2)');
  await press('Import & take over');
  expect(container.textContent).toContain('Importing rules');
  // Changed before the import ends, because the component reads the server again right afterwards.
  // That is why Work must be gone from the page below.
  states.ann = { activeScript: filter('Play') };
  await act(async () =>
    finish({ imported: 1, notPublished: 0, skipped: [{ name: 'Play', reason: 'too odd' }] }),
  );
  expect(container.textContent).toContain('Imported 1 rule(s)');
  expect(container.textContent).toContain('Play: too odd');
  expect(container.textContent).not.toContain('Work');

  // Going to another account and back discards the finished import, so ann is offered the import
  // anew, now with one filter.
  await show('ben', shown);
  expect(container.textContent).toContain('No rules are set up');
  await show('ann', shown);
  expect(container.textContent).toContain('Import & manage in Quenby (1)');
});

it('stays away where the server keeps no filters, and else says what has failed', async () => {
  states = {};
  failure = 'No such server';
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const shown = await show('eve');
  expect(shown.container.textContent).toBe('');
  expect(warn).toHaveBeenCalledWith('ManageSieve unavailable for eve@example.org: No such server');

  failure = 'HTTP 502';
  await show('dan', shown);
  expect(shown.container.textContent).toContain('Could not reach the mail server.');
  // Now the server answers, and pressing the first link, "Try again", loads once more. The reason
  // why the person's own rules are not published appears only with loaded filters.
  states = { dan: {} };
  rulesError = 'Line 3 is wrong';
  await act(async () => shown.container.querySelector('a')!.click());
  expect(shown.container.textContent).toContain('brought to the mail server. Line 3 is wrong');
  expect(shown.container.textContent).not.toContain('Could not reach');
});
