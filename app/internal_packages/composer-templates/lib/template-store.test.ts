/*
 * Runs the template store on real files and on drafts from a DraftBed, with fetch and the message
 * box replaced. The tests share one store and one folder, so files from one test are still there
 * in the next. Answers to confirmations are queued in one array, and the questions asked are
 * collected in another. Actions return nothing to wait for, so results are polled with eventually.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../testing/draft-bed';
import { eventually } from '../../../../testing/page-in-process';

// Builds the import that the store uses from the app's source modules; Platform and Utils are
// whole modules under one name, the others are spread flat.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/actions')),
  ...(await import('../../../src/flux/models/message')),
  ...(await import('../../../src/flux/stores/attachment-store')),
  ...(await import('../../../src/flux/stores/draft-store')),
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/regexp-utils')),
  ...(await import('../../../src/services/harmless-markup')),
  ...(await import('../../../src/services/preview-kind')),
  ...(await import('../../../src/services/quoted-html-transformer')),
  Platform: await import('../../../src/platform'),
  Utils: await import('../../../src/flux/models/utils'),
}));

let bed: DraftBed;
let store: typeof import('./template-store').TemplateStore;
let Actions: DraftBed['modules']['Actions'];
/**
 * Responses for the coming dialogs, in order: 0 is the confirming button, 1 is Cancel.
 */
const answers: number[] = [];
const questions: string[] = [];

const names = () => store.items().map(({ name }) => name);
const file = (name: string) => join(store.directory(), name);
/**
 * Empties the list while reading it, so a second call sees only newer dialogs.
 */
const errors = () => bed.page.dialogs.splice(0).map((dialog: any) => dialog.message);

// The store is imported last: its module creates the one instance, which starts on its folder at
// once, so the bed and the stubs must be in place by then.
beforeAll(async () => {
  bed = await DraftBed.open();
  ({ Actions } = bed.modules);
  vi.stubGlobal('fetch', async (address: string) => ({
    ok: address.endsWith('/Welcome%20to%20Templates.html'),
    text: async () => 'Hi',
  }));
  const { dialogBridge } = await import('../../../src/platform');
  vi.spyOn(dialogBridge, 'showMessageBox').mockImplementation(async ({ message }) => {
    questions.push(message);
    return { response: answers.shift()!, checkboxChecked: false };
  });
  ({ TemplateStore: store } = await import('./template-store'));
  await eventually(() => expect(names()).toEqual(['Welcome to Templates']));
});
beforeEach(() => void questions.splice(0));
afterAll(() => bed.close());

it('keeps every template, whatever its name', async () => {
  const create = (name: string, contents = 'x') => Actions.createTemplate({ name, contents });
  // Made by another program a moment ago.
  await writeFile(file('Untitled 1.html'), 'theirs');
  // The first round takes "Untitled". The second finds that taken, passes over "Untitled 1" and
  // ends at "Untitled 2". With the other program's file, that makes two files after the first
  // round and three after the second.
  for (const count of [1, 2]) {
    create('Untitled');
    await eventually(async () => {
      expect((await readdir(store.directory())).filter(name => /^Un/.test(name))).toHaveLength(
        count + 1,
      );
    });
  }
  expect(await readFile(file('Untitled 1.html'), 'utf8')).toBe('theirs');

  Actions.renameTemplate('Untitled', 'Untitled 1');
  await eventually(() => expect(errors()).toEqual([expect.stringContaining('already')]));
  // Somebody goes from the name to the text, and types.
  const edited = store.items().find(({ name }) => name === 'Untitled')!;
  // The rename is not awaited on purpose. The template in hand still has the old path, yet its
  // text must land in Offer.html, because writeText queues behind the rename and finds the
  // template by its key.
  Actions.renameTemplate('Untitled', 'Offer');
  await store.writeText(edited, 'Dear Ben');
  expect(names()).toContain('Offer');
  expect(await readFile(file('Offer.html'), 'utf8')).toBe('Dear Ben');
  expect(existsSync(file('Untitled.html'))).toBe(false);

  // Four refusals with one dialog each: an empty new name, a slash, an exclamation mark and empty
  // contents.
  for (const name of ['', 'a/b']) Actions.renameTemplate('Offer', name);
  create('Offer!');
  create('Offer', '');
  await eventually(() => expect(bed.page.dialogs).toHaveLength(4));
  // Clears the dialogs, so that later calls of errors() start from none.
  errors();
});

it('follows the folder, and deletes only when told so', async () => {
  await Promise.all([
    writeFile(file('Notes.txt'), 'n'),
    writeFile(file('.hidden'), ''),
    mkdir(file('folder')),
  ]);
  // No action is sent here; the files appear in the list because the store watches its folder.
  await eventually(() => expect(names()).toContain('Notes'));
  expect(names()).not.toEqual(expect.arrayContaining(['folder']));
  expect(names().filter(name => name.includes('hidden'))).toEqual([]);
  // Cancel comes first and must leave the file, then the confirming button removes it. That the
  // answers run out shows that the question was really asked.
  for (const answer of [1, 0]) {
    answers.push(answer);
    Actions.deleteTemplate('Notes');
    await eventually(() => expect(answers).toEqual([]));
    await eventually(() => expect(existsSync(file('Notes.txt'))).toBe(answer === 1));
  }
  await eventually(() => expect(names()).not.toContain('Notes'));
});

const QUOTE =
  '<div class="gmail_quote_attribution">Ben:</div><blockquote class="gmail_quote">b</blockquote>';
const SIGNATURE = '<signature id="a">Ann</signature>';

async function draftWith(body: string, isTouched: boolean) {
  const { DraftFactory, DraftStore } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Re: Offer (2)?', body });
  const session = DraftStore._createSession(draft.headerMessageId, draft);
  // Setting the same subject again is enough to make the draft count as changed. A pristine one
  // would be filled without any question.
  if (isTouched) session.changes.add({ subject: 'Re: Offer (2)?' });
  return session;
}

// Columns are the body before, whether the draft was touched, and the body after. null stands for
// a question that is answered with Cancel, so the body has to stay. Signature and quote remain
// below the template, whose closing line break becomes an empty line of its own when something
// follows. The last row shows that a picture without words counts as content.
it.each([
  ['<br/>', true, '<p>T</p><br/>'],
  [`<br/><br/>${SIGNATURE}${QUOTE}`, true, `<p>T</p><div><br/></div>${SIGNATURE}${QUOTE}`],
  [
    `<br/><div class="gmail_quote">Forwarded</div>`,
    false,
    '<p>T</p><div><br/></div><div class="gmail_quote">Forwarded</div>',
  ],
  [`Mine${SIGNATURE}`, true, null],
  [`<img src="cid:mine"/>${SIGNATURE}`, true, null],
])('fills %j, asking before it replaces what was written', async (body, isTouched, filled) => {
  await writeFile(file('T.html'), '<p>T</p><br/>');
  await eventually(() => expect(names()).toContain('T'));
  const session = await draftWith(body, isTouched);
  if (!filled) answers.push(1);
  Actions.insertTemplateId({ templateId: 'T.html', headerMessageId: session.headerMessageId });
  if (filled) await eventually(() => expect(session.draft()!.body).toBe(filled));
  else await eventually(() => expect(questions).toEqual(['Replace draft contents?']));
  // The body is checked after the question was seen, so an overwrite before the answer would show.
  if (!filled) expect(session.draft()!.body).toBe(body);
  else expect(questions).toEqual([]);
});

it('makes a template of what somebody has written', async () => {
  const { headerMessageId } = await draftWith(
    `<div>Dear Ben</div><div>${SIGNATURE}</div>${QUOTE}`,
    true,
  );
  Actions.createTemplate({ headerMessageId });
  // The name comes from the subject "Re: Offer (2)?" without its punctuation, and the contents
  // leave out the signature and the quote.
  await eventually(() => expect(names()).toContain('Re Offer 2'));
  expect(await readFile(file('Re Offer 2.html'), 'utf8')).toBe('<div>Dear Ben</div>');

  // Line breaks, a signature and a quote do not count as text of one's own, so this draft is
  // refused.
  const empty = await draftWith(`<br/><br/>${SIGNATURE}${QUOTE}`, true);
  Actions.createTemplate({ headerMessageId: empty.headerMessageId });
  await eventually(() => expect(errors()).toEqual([expect.stringContaining('fill the body')]));
});

// Takes a picture the whole way: from an attachment of one draft into the template file, and out
// again as an attachment of another draft.
it('brings the pictures of a draft into other drafts', async () => {
  const picture = Buffer.from('GIF89a, but a small one');
  // What comes out of a template has never been a file.
  Object.assign(window.quenbyHost!, { pathOfFile: async () => '' });
  const path = join(store.directory(), '..', 'Logo.gif');
  await writeFile(path, picture);
  const attached = ({ headerMessageId }: { headerMessageId: string }) =>
    bed.modules.DraftStore.sessionForClientId(headerMessageId).then(each => each.draft()!);

  const first = await draftWith('<div>See <img alt="" src="cid:logo" width="30"/></div>', true);
  // The subject names the template, hence Logo.html further down.
  first.changes.add({ subject: 'Logo' });
  Actions.addAttachment({
    headerMessageId: first.headerMessageId,
    filePath: path,
    contentId: 'logo',
  });
  // The file must belong to the draft before the template is made, since withPicturesInside drops
  // a picture whose content id matches none of the files.
  await eventually(async () => expect((await attached(first)).files).toHaveLength(1));
  Actions.createTemplate({ headerMessageId: first.headerMessageId });
  await eventually(() => expect(names()).toContain('Logo'));

  const second = await draftWith('<br/>', true);
  const { headerMessageId } = second;
  Actions.insertTemplateId({ templateId: 'Logo.html', headerMessageId });
  await eventually(async () => expect((await attached(second)).files).toHaveLength(1));
  const { body, files } = await attached(second);
  expect(body).toBe(`<div>See <img alt="" src="cid:${files[0]!.contentId}" width="30"></div>`);
  // Inserting generates a new content id, so the first draft's id must not come back.
  expect(files[0]!.contentId).not.toBe('logo');
  const { AttachmentStore } = await import('../../../src/flux/stores/attachment-store');
  expect(await readFile(AttachmentStore.pathForFile(files[0]!)!)).toEqual(picture);

  // As templates were once kept: nobody has this picture.
  await writeFile(file('Former.html'), 'a<img src="cid:gone">b');
  await eventually(() => expect(names()).toContain('Former'));
  const third = await draftWith('<br/>', true);
  Actions.insertTemplateId({
    templateId: 'Former.html',
    headerMessageId: third.headerMessageId,
  });
  // The tag vanishes and the text around it closes up, "a" and "b" to "ab".
  await eventually(() => expect(third.draft()!.body).toBe('ab'));
});
