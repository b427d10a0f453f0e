import { expect, it } from 'vitest';
import type { DavServer } from './dav-servers';
import { listCollections } from './list-collections';

const home = new URL('https://dav.example.org/ann/');

interface Listed {
  readonly owner?: string;
  readonly types?: string;
}

const listed = ({ owner = '/p/ann/', types = '' }: Listed, index: number) =>
  `<response><href>/ann/${index}/</href><propstat><prop>
    <resourcetype><c:calendar/>${types}</resourcetype><owner><href>${owner}</href></owner>
    <current-user-principal><href>/p/ann/</href></current-user-principal></prop>
    <status>HTTP/1.1 200 OK</status></propstat></response>`;
const spaces = 'xmlns="DAV:" xmlns:c="urn:ietf:params:xml:ns:caldav"';

it.each<[string, Listed, boolean]>([
  ['of somebody else', { owner: '/p/kim/' }, true],
  ['of the reader, in another spelling', { owner: 'https://dav.example.org/p/%41nn' }, false],
  ['of nobody', { owner: '' }, false],
  ['that is marked as shared', { types: '<shared xmlns="http://calendarserver.org/ns/"/>' }, true],
])('knows whether a calendar %s is a colleague’s', async (_, calendar, isOthers) => {
  const ownersOf = async (calendars: readonly Listed[]) => {
    const text = `<multistatus ${spaces}>${calendars.map(listed).join('')}</multistatus>`;
    const ask = async () => ({ status: 207, headers: {}, text, url: home });
    const server = { connection: { ask }, home } as unknown as DavServer;
    return (await listCollections('calendars', server)).map(each => each.isOthers);
  };
  expect(await ownersOf([{}, calendar])).toEqual([false, isOthers]);
  // Where there is no other, it has to do.
  expect(await ownersOf([calendar])).toEqual([false]);
});
