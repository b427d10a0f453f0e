import { expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { Folder } from '../../../src/flux/models/folder';
import { Message } from '../../../src/flux/models/message';
import { StillDraftsMatcher } from './still-drafts';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/attributes/matcher')),
  ...(await import('../../../src/utils/gmail-folders')),
}));

it('finds every draft that nobody has thrown away, or replaced at Gmail', async () => {
  const database = new ModelDatabase();
  const folders = [
    { role: 'drafts', path: '[Gmail]/Drafts' },
    { role: '', path: 'Work' },
    { role: 'trash', path: 'Trash' },
    undefined,
    { role: 'all', path: '[Gmail]/All Mail' },
    { role: 'all', path: 'All Mail' },
  ];
  const drafts = folders.map(
    (folder, index) =>
      new Message({
        ...{ id: `${index}`, accountId: 'a', draft: true },
        folder: folder && new Folder({ id: folder.path, ...folder }),
      }),
  );
  database.persist(...drafts);
  const isListed = new StillDraftsMatcher();
  const found = await database.findAll(Message, [Message.attributes.draft.equal(true), isListed]);
  const expected = ['0', '1', '3', '5'];
  expect(found.map(({ id }) => id).sort()).toEqual(expected);
  expect(drafts.filter(draft => isListed.evaluate(draft)).map(({ id }) => id)).toEqual(expected);
  database.close();
});
