// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Contact } from '../../../src/flux/models/contact';
import { ContactDetail } from './contact-detail';
import { isFormUnsaved } from './unsaved-form';

const { queueTask, setFocus, mayDiscardChanges, state } = vi.hoisted(() => ({
  queueTask: vi.fn(),
  setFocus: vi.fn(),
  mayDiscardChanges: vi.fn(),
  state: {
    contact: undefined as any,
    focusedId: undefined as string | undefined,
    inDatabase: [] as any[],
    isListed: true,
    editing: false as false | string,
    change: () => {},
  },
}));

vi.mock('../../../src/platform/application-requests', () => ({ tellApplication: vi.fn() }));
vi.mock('./contacts-window-store', async () => {
  const { QuenbyStore: Base } = await import('../../../src/global/quenby-store');
  const Store = Object.assign(new Base(), {
    perspective: () => ({ type: 'all', accountId: 'a', label: 'All Contacts' }),
    showNewCardOf: () => {},
    groups: () => [],
    listSource: () => ({ getById: (id: string) => (state.isListed ? { id } : undefined) }),
    editing: () => state.editing,
    setEditing(editing: false | string) {
      state.editing = editing;
      Store.trigger();
    },
  });
  state.change = () => Store.trigger();
  return { Store };
});
vi.mock('quenby-observables', async () => {
  const { Store } = await import('./contacts-window-store');
  return {
    fromQuery: () => ({
      subscribe(show: (found: readonly Contact[]) => void) {
        const tell = () => show([state.contact]);
        tell();
        return { unsubscribe: Store.listen(tell) };
      },
    }),
  };
});
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/use-stores')),
  ...(await import('../../../src/components/menu')),
  ScrollRegion: 'div',
  ContactProfilePhoto: () => null,
  RetinaImg: Object.assign(() => null, { Mode: {} }),
}));
vi.mock('quenby-exports', async () => {
  const { QuenbyStore: Base } = await import('../../../src/global/quenby-store');
  return {
    ...(await import('../../../src/flux/tasks/syncback-contact-task')),
    ...(await import('../../../src/flux/models/contact')),
    ...(await import('../../../src/intl')),
    Utils: await import('../../../src/flux/models/utils'),
    ContentLines: await import('../../../src/utils/content-lines'),
    AccountStore: { accountForId: (id: string) => ({ id, label: 'Work', provider: 'imap' }) },
    Actions: { queueTask, setFocus },
    mayDiscardChanges,
    TypedForm: (await import('../../../src/services/unsaved-forms')).TypedForm,
    DatabaseStore: { findAll: () => state.inDatabase },
    FocusedContentStore: Object.assign(new Base(), {
      focusedId: () => state.focusedId ?? state.contact?.id,
    }),
    WorkspaceStore: Object.assign(new Base(), { isCompactLayout: () => false }),
  };
});

afterEach(() => {
  act(() => {
    state.editing = false;
    state.change();
  });
  removeRendered();
});

const stored = (company: string, phone: string) =>
  new Contact({
    ...{ id: 'c', accountId: 'a', source: 'carddav', name: 'Ann Lee', email: '' },
    info: {
      href: '/c.vcf',
      vcf: `BEGIN:VCARD\r\nVERSION:3.0\r\nN:Lee;Ann;;;\r\nORG:${company}\r\nTEL:${phone}\r\nEND:VCARD\r\n`,
    },
  });

const fieldOf = (label: string) =>
  [...document.querySelectorAll('label')]
    .find(({ textContent }) => textContent === label)!
    .querySelector('input')!;

function type(label: string, text: string) {
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!;
  act(() => {
    set!.call(fieldOf(label), text);
    fieldOf(label).dispatchEvent(new Event('input', { bubbles: true }));
  });
}

const press = (text: string) =>
  act(() => [...document.querySelectorAll('button')].find(b => b.textContent === text)!.click());

function beginToEdit() {
  state.contact = stored('Old Firm', '1');
  state.editing = 'c';
  render(<ContactDetail />);
  type('Company', 'My Firm');
}

it('keeps what the person has typed when a new version of the contact arrives', () => {
  beginToEdit();
  act(() => {
    state.contact = stored('Old Firm', '2');
    state.change();
  });
  expect([fieldOf('Company').value, fieldOf('Phone').value]).toEqual(['My Firm', '2']);
  press('Save Changes');
  const [{ contact }] = queueTask.mock.lastCall!;
  expect(contact.info.vcf).toContain('ORG:My Firm\r\nTEL:2\r\n');
  expect(state.editing).toBe(false);
  expect(document.body.textContent).toContain('CardDAV (Work)');
});

it('has what was typed still there after a look at another view', async () => {
  beginToEdit();
  removeRendered();
  render(<ContactDetail />);
  expect(fieldOf('Company').value).toBe('My Firm');
  press('Cancel');
  expect(isFormUnsaved()).toBe(false);
});

it('asks before another contact takes the place of what was typed', async () => {
  beginToEdit();
  const openAnother = (mayDiscard: boolean) =>
    act(async () => {
      mayDiscardChanges.mockResolvedValue(mayDiscard);
      state.focusedId = 'another';
      state.change();
    });
  await openAnother(false);
  expect(fieldOf('Company').value).toBe('My Firm');
  expect(setFocus).toHaveBeenLastCalledWith({ collection: 'contact', item: state.contact });
  act(() => {
    state.focusedId = undefined;
    state.change();
  });
  await openAnother(true);
  expect(state.editing).toBe(false);
  state.focusedId = undefined;
});

it('reads the card of a change that comes without it', async () => {
  beginToEdit();
  await act(async () => {
    state.inDatabase = [stored('Old Firm', '2')];
    state.contact = Object.assign(stored('', ''), { info: undefined });
    state.change();
  });
  expect([fieldOf('Company').value, fieldOf('Phone').value]).toEqual(['My Firm', '2']);
});

it('deletes no number that came while another one was corrected', () => {
  beginToEdit();
  type('Phone', '10');
  act(() => {
    state.contact = stored('Old Firm', '1\r\nTEL:2');
    state.change();
  });
  press('Save Changes');
  const [{ contact, base }] = queueTask.mock.lastCall!;
  expect(base).toContain('ORG:Old Firm\r\nTEL:1\r\nEND');
  expect(contact.info.vcf).toContain('ORG:My Firm\r\nTEL:10\r\nEND');
});

it('goes on in the entry that was just added, and in the next one after a removal', () => {
  beginToEdit();
  const phones = () =>
    [...document.querySelectorAll('label')].filter(l => l.textContent === 'Phone');
  const isInPhone = (index: number) =>
    phones()[index]!.querySelector('input') === document.activeElement;
  const remove = () =>
    act(() => phones()[0]!.closest('.list-editor-row')!.querySelector('button')!.click());
  press('+');
  expect([phones().length, isInPhone(1)]).toEqual([2, true]);
  remove();
  expect([phones().length, isInPhone(0)]).toEqual([1, true]);
});

it('keeps the form while the person searches for somebody else, or a telephone deletes the contact', () => {
  beginToEdit();
  act(() => {
    state.isListed = false;
    state.change();
  });
  expect(fieldOf('Company').value).toBe('My Firm');
  act(() => {
    state.contact = undefined;
    state.change();
  });
  press('Save Changes');
  const [{ contact }] = queueTask.mock.lastCall!;
  expect(contact.info.vcf).toContain('ORG:My Firm\r\nTEL:1\r\n');
  // Nothing else could be edited or added any more.
  expect([state.editing, isFormUnsaved()]).toEqual([false, false]);
  state.isListed = true;
});

it('creates a contact from the empty form', () => {
  state.contact = undefined;
  state.editing = 'new';
  render(<ContactDetail />);
  type('First Name', 'Kim');
  press('Save Changes');
  const [{ contact, accountId }] = queueTask.mock.lastCall!;
  expect([contact.id, contact.name, accountId]).toEqual([undefined, 'Kim', 'a']);
  expect(contact.info.vcf).toMatch(/UID:[-\da-f]{36}\r\nN:;Kim;;;\r\nFN:Kim\r\n/);
});

it('names a contact whose card has the whole name only', () => {
  state.contact = stored('Firm', '1');
  state.contact.info.vcf = state.contact.info.vcf.replace('N:Lee;Ann;;;', 'FN:Ann Lee');
  state.editing = false;
  render(<ContactDetail />);
  expect(document.querySelector('h1')!.textContent).toBe('Ann Lee');
});
