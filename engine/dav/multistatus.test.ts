import { expect, it } from 'vitest';
import { readMultistatus } from './multistatus';

const read = (text: string) =>
  readMultistatus({ status: 207, headers: {}, text, url: new URL('https://dav.example/') });
const response = '<response><href>/a.ics</href></response>';

it.each([
  [`<multistatus xmlns="DAV:">${response}</multistatus>\n`, 1],
  // A calendar without events in these months.
  ['<?xml version="1.0"?>\n<d:multistatus xmlns:d="DAV:" />', 0],
  ['<multistatus xmlns="DAV:"></multistatus>', 0],
])('finds in %j %i responses', async (text, count) => {
  expect((await read(text)).responses).toHaveLength(count);
});

it.each([
  '<multistatus xmlns="DAV:">',
  `<multistatus xmlns="DAV:">${response}`,
  '<multistatus xmlns="DAV:"><response><href/>',
  '<html/>',
])('does not believe %j, which was cut off or says something else', async text => {
  await expect(read(text)).rejects.toThrow('answered 207');
});

it('gives up an answer that leads ever deeper', async () => {
  await expect(read(`<multistatus xmlns="DAV:">${'<a>'.repeat(10_000)}`)).rejects.toThrow('levels');
});
