import { beforeEach, expect, it, vi } from 'vitest';
import { Account } from '../../../src/flux/models/account';
import { Contact } from '../../../src/flux/models/contact';
import {
  contactToVCFString,
  exportContactsToFile,
  importContactsFromPaths,
  vcfStringToContacts,
} from './vcf-import-export';

const { queueTask, showMessageBox, filesBridge } = vi.hoisted(() => ({
  queueTask: vi.fn(),
  showMessageBox: vi.fn(),
  filesBridge: { readText: vi.fn(), write: vi.fn() },
}));

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/tasks/syncback-contact-task')),
  ...(await import('../../../src/flux/models/contact')),
  ...(await import('../../../src/flux/models/file')),
  ...(await import('../../../src/intl')),
  Utils: await import('../../../src/flux/models/utils'),
  ContentLines: await import('../../../src/utils/content-lines'),
  AccountStore: {
    accountForId: (id: string) =>
      id === 'gone' ? undefined : new Account({ id, provider: id === 'google' ? 'gmail' : 'imap' }),
  },
  Actions: { queueTask },
  GOOGLE_CONTACTS_SITE: 'contacts.example',
  Platform: { filesBridge, dialogBridge: { showMessageBox } },
}));
vi.mock('./whole-contacts', () => ({ readWholeContacts: async (contacts: unknown) => contacts }));

beforeEach(() => void vi.clearAllMocks());

const FILE = `Contacts of my phone
begin:vcard
FN:Ann Lee
uid:old
item1.EMAIL;TYPE=home:ann@example.org
end:vcard
BEGIN:VCARD
VERSION:4.0
NOTE:nobody
END:VCARD
BEGIN:VCARD
VERSION:3.0
N:Frost;Ben;;;
X-PET;X-A="b:c":Cat
END:VCARD`;

it('makes contacts of the cards in a file', () => {
  const [ann, ben, ...others] = vcfStringToContacts(FILE, 'a');
  expect(others).toEqual([]);
  expect(ann).toMatchObject({
    ...{ accountId: 'a', source: 'carddav', name: 'Ann Lee', email: 'ann@example.org' },
    info: { href: '' },
  });
  expect(ann!.info!.vcf).toMatch(
    /^BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Ann Lee\r\nitem1.EMAIL;TYPE=home:ann@example.org\r\nUID:[-\da-f]{36}\r\nEND:VCARD\r\n$/,
  );
  expect(ben).toMatchObject({ name: 'Ben Frost', email: '' });
  expect(ben!.info!.vcf).toContain('X-PET;X-A="b:c":Cat');
});

it('reads the cards of old phones', () => {
  const text = `BEGIN:VCARD\r\nVERSION:2.1\r
N;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:M=C3=BC=\r\nller;J=C3=B6rg;;;\r
TEL;CELL;PREF:+49 1\r\nEND:VCARD`;
  const [contact] = vcfStringToContacts(text, 'a');
  expect(contact).toMatchObject({ name: 'Jörg Müller' });
  expect(contact!.info!.vcf).toMatch(
    /VERSION:3.0\r\nN:Müller;Jörg;;;\r\nTEL;TYPE=CELL,PREF:\+49 1/,
  );
});

it('imports what can be read, and says when there is nothing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  filesBridge.readText.mockResolvedValueOnce(FILE).mockRejectedValueOnce(new Error('no file'));
  await importContactsFromPaths(['/a.vcf', '/b.vcf'], 'a');
  expect(queueTask.mock.calls.map(([{ contact }]) => contact.name)).toEqual([
    ...['Ann Lee', 'Ben Frost'],
  ]);
  filesBridge.readText.mockResolvedValue('');
  await importContactsFromPaths(['/a.vcf'], 'a');
  await importContactsFromPaths(['/a.vcf'], 'google');
  await importContactsFromPaths(['/a.vcf'], 'gone');
  expect(showMessageBox.mock.calls.map(([{ title }]) => title)).toEqual([
    ...['No Contacts Found', 'Import Not Supported'],
  ]);
  expect(queueTask).toHaveBeenCalledTimes(2);
});

it('writes a card for somebody who has none', () => {
  const contact = new Contact({ id: 'c1', name: 'Ann Marie; Lee', email: 'ann@example.org' });
  expect(contactToVCFString(contact)).toBe(
    `BEGIN:VCARD
VERSION:3.0
UID:c1
N:Marie\\; Lee;Ann;;;
FN:Ann Marie\\; Lee
EMAIL:ann@example.org
END:VCARD
`.replaceAll('\n', '\r\n'),
  );
});

it('exports to the file that the person chooses', async () => {
  const showErrorDialog = vi.fn();
  const showSaveDialog = vi.fn(async (_options, callback) => callback('/home/ann/a.vcf'));
  vi.stubGlobal('AppEnv', { showSaveDialog, showErrorDialog });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const info = { vcf: 'stored card', href: '' };
  const contact = new Contact({ source: 'carddav', name: '../Ann/Lee', info });
  await exportContactsToFile([contact]);
  expect(showSaveDialog.mock.lastCall![0].defaultPath).not.toMatch('/');
  expect(filesBridge.write).toHaveBeenCalledWith('/home/ann/a.vcf', 'stored card');
  await exportContactsToFile([]);
  filesBridge.write.mockRejectedValueOnce(new Error('disk full'));
  await exportContactsToFile([contact, contact]);
  expect(showSaveDialog.mock.calls.map(([{ defaultPath }]) => defaultPath)[1]).toBe('contacts.vcf');
  await vi.waitFor(() => expect(showErrorDialog).toHaveBeenCalled());
});
