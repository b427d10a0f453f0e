// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { convertFromHTML, convertToHTML } from '../app/src/components/composer-editor/conversion';
import type { Message } from '../app/src/flux/models/message';
import { filesInUse } from '../app/src/flux/models/utils/files-in-text';
import { listedFiles } from '../app/internal_packages/message-list/lib/listed-files';
import { filesOfDraft } from '../engine/drafts/files-of-draft';
import { ObjectIds } from '../engine/ids';
import { filesOf, readRawMessage } from '../engine/message';
import { compose, type Letter } from './mailbox/mime';
import { circles, type Person } from './mailbox/people';
import { photosAndForm } from './mailbox/photos';

// Vitest lifts this above the imports, so the modules that load quenby-exports get just the
// helpers for files in texts and a MessageStore without extensions.
vi.mock('quenby-exports', async () => ({
  ...(await import('../app/src/flux/models/utils/files-in-text')),
  MessageStore: { extensions: () => [] },
}));
// Runs after the imports, so it serves code that reads AppEnv when called, not while loading.
vi.stubGlobal('AppEnv', { themes: { getEmailTextColor: () => 'rgb(0, 0, 0)' } });

const [from] = circles.mother as [Person];
const LETTER: Letter = {
  ...{ from, to: [], subject: 'Photos', date: new Date(0), messageId: 'photos@example.net' },
  text: 'The lake.\n\nThe hills.\n\nAnd this:\n\nLove',
  files: photosAndForm,
};

/** All files are parts of the text, which names them as given. */
const naming = (html: (id: string) => string): Letter => ({
  ...LETTER,
  html: photosAndForm.map((_file, i) => html(`${i}@home`)).join(''),
  files: photosAndForm.map((file, i) => ({ ...file, contentId: `${i}@home` })),
});

// The first item of a row fills the %s. In the last row nothing in the HTML points to the files,
// although each has a content id.
it.each<[name: string, letter: Letter]>([
  ['below the text', LETTER],
  ['between its pieces', { ...LETTER, filesInText: 'mixed' }],
  ['between pieces of HTML', { ...LETTER, filesInText: 'alternative' }],
  ['as pictures', { ...LETTER, filesInText: 'img' }],
  ['as objects', { ...LETTER, filesInText: 'object' }],
  ['as other objects', naming(id => `<object data='cid:${id}' type="x">`)],
  ['as links', naming(id => `<a href="cid:${id}">here</a>`)],
  ['as nothing', naming(() => 'Hello')],
])('shows or lists each file that stands %s, and a draft keeps them', async (_name, letter) => {
  const owner = { ids: new ObjectIds('a'), accountId: 'a', messageId: 'm' };
  const { structure, text } = await readRawMessage(compose(letter), owner);
  const files = filesOf(structure);
  const page = new DOMParser().parseFromString(text.body, 'text/html');
  // Content ids of what the text draws: a src of cid:0@home becomes 0@home. Just img elements
  // count, so a file referred to in another way has to be in the list.
  const drawn = [...page.images].map(image => image.getAttribute('src')!.replace('cid:', ''));
  const listed = listedFiles({ ...text, files } as unknown as Message);
  // Between two booleans !== means exactly one of them: a file both drawn and listed drops out,
  // just like one that is neither.
  const shown = files.filter(
    file => drawn.includes(file.contentId!) !== listed.includes(file as never),
  );
  const names = photosAndForm.map(({ name }) => name);
  expect(shown.map(({ filename }) => filename)).toEqual(names);

  // A reference lost on the way into the editor's form and back would take its file out of
  // filesInUse, and the names would no longer match.
  const draft = { ...text, files: filesOfDraft(files, text) };
  const body = convertToHTML(convertFromHTML(draft.body));
  expect(filesInUse({ ...draft, body }).map(({ filename }) => filename)).toEqual(names);
});
