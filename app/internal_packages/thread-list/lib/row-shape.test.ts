import { expect, it, vi } from 'vitest';
import { File } from '../../../src/flux/models/file';
import { Message } from '../../../src/flux/models/message';
import { Thread } from '../../../src/flux/models/thread';
import { rowHeight, rowShape } from './row-shape';
import type { ThreadListItem } from './thread-list-item';

vi.mock('quenby-exports', async () => ({ Utils: await import('../../../src/flux/models/utils') }));

const LAYOUT = { base: 76, subRow: 58, groupHeader: 30, chipRow: 30, eventBlock: 60 };
const plan = new File({ filename: 'plan.pdf' });
const photo = new File({ filename: 'photo.jpg' });
const invitation = new File({ filename: 'MEETING.VCS' });
const unnamedInvitation = new File({ contentType: 'text/calendar' });
const logo = (size: number) => new File({ filename: 'logo.png', contentId: 'logo', size });

/** One message for each list of files. */
const row = (files: File[][], fields: object = {}) =>
  Object.assign(new Thread(), {
    __messages: files.map(each => new Message({ files: each })),
    ...fields,
  }) as ThreadListItem;
const today = { __dateGroupLabel: 'Today' };

it.each<[string, ThreadListItem, number, string[], number]>([
  ['of a plain conversation', row([[], []]), 76, [], 0],
  ['that opens a date group', row([[]], today), 106, [], 0],
  ['with attachments', row([[plan], [photo, plan]]), 106, ['plan.pdf'], 2],
  ['with a picture of its text', row([[logo(12_288)]]), 76, [], 0],
  ['with a large picture', row([[logo(12_289)]]), 106, ['logo.png'], 0],
  ['with an invitation and an attachment', row([[plan], [invitation]]), 136, ['plan.pdf'], 0],
  ['with an invitation in a group', row([[unnamedInvitation]], today), 166, [], 0],
  ['of a closed group', row([[plan]], { ...today, __dateGroupCollapsed: true }), 30, [], 0],
  ['of a message', row([[plan]], { __subRowOf: 'a' }), 58, [], 0],
])('knows the height of a row %s', (_name, item, height, chips, overflow) => {
  const shape = rowShape(item);
  expect(rowHeight(item, LAYOUT)).toBe(height);
  expect(shape.chips.map(({ filename }) => filename)).toEqual(chips);
  expect(shape.chipOverflow).toBe(overflow);
});

it('names the message that brought the invitation', () => {
  const { invite, inviteMessage } = rowShape(row([[plan], [invitation], [unnamedInvitation]]));
  expect(invite).toBe(invitation);
  expect(inviteMessage!.files).toEqual([invitation]);
});
