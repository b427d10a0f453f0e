import { expect, it } from 'vitest';
import { pathOfNewFolder, pathOfRenamedFolder } from './folder-path';

const slashes = { prefix: '', delimiter: '/' };
const dots = { prefix: '', delimiter: '.' };
const inbox = { prefix: 'INBOX.', delimiter: '.' };
const there = ['A', 'A.B', 'Gr&APw-n', 'INBOX', 'INBOX.Projects', 'INBOX.Projects.Old'];
const known = (namespace: typeof slashes) => ({
  namespace,
  isThere: (path: string) => there.includes(path),
});

it.each([
  [slashes, 'Work', 'Work'],
  [slashes, 'A/New', 'A/New'],
  [slashes, 'Mr. Smith', 'Mr. Smith'],
  [dots, 'A/New', 'A.New'],
  [dots, 'A.B/New', 'A.B.New'],
  [dots, 'A/B/New', 'A.B.New'],
  [dots, 'Gr&APw-n/New', 'Gr&APw-n.New'],
  [dots, 'Yes/No', 'Yes/No'], // no folder, but a name
  [inbox, 'Work', 'INBOX.Work'],
  [inbox, 'INBOX.Projects.New', 'INBOX.Projects.New'],
  [inbox, 'Projects/New', 'INBOX.Projects.New'],
])('on a server with %j a new %j is %j', (namespace, wanted, path) => {
  expect(pathOfNewFolder(wanted, known(namespace))).toBe(path);
});

it.each([
  [slashes, 'A', 'B', 'B'],
  [slashes, '[Gmail]/Trips', 'Journeys', '[Gmail]/Journeys'],
  [dots, 'A.B', 'A.C', 'A.C'],
  [inbox, 'INBOX.Projects', 'Work', 'INBOX.Work'],
  [inbox, 'INBOX.Projects.Old', 'Projects.Gr&APw-n', 'INBOX.Projects.Gr&APw-n'],
  [inbox, 'INBOX.Old', 'Projects/Older', 'INBOX.Projects.Older'],
])('on a server with %j renaming %j to %j gives %j', (namespace, existing, wanted, path) => {
  expect(pathOfRenamedFolder(existing, wanted, known(namespace))).toBe(path);
});
