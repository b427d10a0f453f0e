import type { Exchange } from '../http/exchange';
import { notFound } from '../http/refusal';
import { localized } from '../language/localized';
import { html } from '../portal/markup';
import { answerPage } from '../portal/page';

/** One transparent point. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);
const TOKEN = /^[\w-]{22}$/;

/** GET /o/:picture: a mail program shows a marked message. The answer is the same whoever asks. */
export function sendMark({ service, request, response, parts, query }: Exchange): void {
  const [token = '', type] = parts['picture']!.split('.');
  if (!TOKEN.test(token) || type !== 'png') throw notFound();
  // Programs look with HEAD whether a picture is there; nobody sees it then.
  if (request.method === 'GET') service.tracking.noteOpening(token, recipientIn(query));
  response.writeHead(200, {
    'Content-Type': 'image/png',
    'Content-Length': PICTURE.length,
    'Cache-Control': 'no-store',
  });
  response.end(request.method === 'GET' ? PICTURE : undefined);
}

/** GET /link/:token/:index: leads on to where the sender has pointed, and never anywhere else. */
export function followLink({ service, request, response, parts, query }: Exchange): void {
  const { token = '', index = '' } = parts;
  const isWellFormed = TOKEN.test(token) && /^\d{1,5}$/.test(index);
  const isCounted = request.method === 'GET';
  const url = isWellFormed
    ? service.tracking.follow(token, Number(index), recipientIn(query), isCounted)
    : undefined;
  if (url === undefined) {
    return answerPage(response, {
      title: localized('This link leads nowhere'),
      status: 404,
      content: html`<p>${localized('Ask the person who has sent it to you for another one.')}</p>`,
    });
  }
  // Headers carry no letters beyond ASCII, and browsers would read them as others.
  response.writeHead(302, { Location: new URL(url).href, 'Cache-Control': 'no-store' }).end();
}

function recipientIn(query: URLSearchParams): string | undefined {
  // A plus sign in the Base64 may have arrived as a blank.
  const text = query.get('recipient')?.replaceAll(' ', '+');
  return text && Buffer.from(text, 'base64').toString('utf8');
}
