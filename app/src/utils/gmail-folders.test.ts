import { expect, it } from 'vitest';
import { isGmailTrashHidden } from './gmail-folders';

it.each([
  ['shows its trash', '[Gmail]/Sent Mail', '[Google Mail]/Trash', false],
  ['hides it, and a label stands in for it', '[Gmail]/Sent Mail', 'Trash', true],
  ['hides it, and nothing stands in for it', '[Google Mail]/Sent Mail', undefined, true],
  ['was left, with a copy of its folders', 'Sent', 'Trash', false],
])('knows when Gmail %s', (_case, sent, trash, isHidden) => {
  const folders = [
    { role: 'sent', path: sent },
    { role: '', path: '[Gmail]/Starred' },
    ...(trash ? [{ role: 'trash', path: trash }] : []),
  ];
  expect(isGmailTrashHidden(folders)).toBe(isHidden);
});
