import { expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { Folder } from '../../../src/flux/models/folder';
import { Message } from '../../../src/flux/models/message';
import { NotInTrashMatcher } from './not-in-trash';

vi.mock('quenby-exports', () => import('../../../src/flux/attributes/matcher'));

it('finds every draft that nobody has thrown away', async () => {
  const database = new ModelDatabase();
  const drafts = ['drafts', '', 'trash', undefined].map(
    (role, index) =>
      new Message({
        ...{ id: `${index} ${role}`, accountId: 'a', draft: true },
        folder: role === undefined ? undefined : new Folder({ id: role, role }),
      }),
  );
  database.persist(...drafts);
  const isListed = new NotInTrashMatcher();
  const found = await database.findAll(Message, [Message.attributes.draft.equal(true), isListed]);
  const expected = ['0 drafts', '1 ', '3 undefined'];
  expect(found.map(({ id }) => id).sort()).toEqual(expected);
  expect(drafts.filter(draft => isListed.evaluate(draft)).map(({ id }) => id)).toEqual(expected);
  database.close();
});
