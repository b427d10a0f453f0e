import { expect, it } from 'vitest';
import { departureAfter, type Departure, type News } from './departures';

const planned = { saved: { expiration: new Date(), isUndoSend: true } };
const takenBack = { saved: { expiration: null, isUndoSend: true } };
const refused = { saved: { sendFailed: true } };
const unplanned = { saved: { expiration: null } };

it.each<[what: string, news: readonly News[], departure: Departure | undefined]>([
  ['is sent', ['sent'], 'leaving'],
  ['was taken back before, and is sent', ['sent', takenBack], 'leaving'],
  ['can be taken back', ['sent', takenBack, planned], 'held'],
  ['is taken back', ['sent', planned, takenBack], undefined],
  ['leaves when its moment has come', ['sent', planned, 'sent', unplanned], 'held'],
  ['is delivered', ['sent', 'over'], undefined],
  ['was refused by the hosted service', ['sent', planned, refused], 'failed'],
  ['was refused, and is sent again', ['failed', 'sent'], 'leaving'],
  ['was refused, and is written on', ['failed', planned], 'failed'],
  ['was sent in another window', ['sent in other window', planned], 'held elsewhere'],
  ['is taken back there', ['sent in other window', takenBack], undefined],
  ['could not be sent there', ['sent in other window', refused], undefined],
  ['was sent there, and is taken back here', ['sent in other window', 'taken back here'], 'held'],
  ['is scheduled by the person', [planned], undefined],
])('knows of a draft that %s', (_, news, departure) => {
  expect(news.reduce(departureAfter, undefined)).toBe(departure);
});
