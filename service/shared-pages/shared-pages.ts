import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWholeFile } from '../../engine/whole-file';
import { readJson, textOf } from '../http/body';
import type { Answer, Exchange, PersonExchange } from '../http/exchange';
import { notFound, Refusal } from '../http/refusal';
import { tokenHash } from '../secrets';
import type { Service } from '../service';

const folderOf = ({ folder }: Service) => join(folder.path, 'pages');

/** POST /api/share-static-page: under a key that the person has used before it takes that page's place. */
export async function sharePage({ service, session, request }: PersonExchange): Promise<Answer> {
  const body = await readJson(request);
  const [key, content] = [textOf(body['key']), textOf(body['html'])];
  if (key === '' || content === '') throw new Refusal(400, 'There is no page in this request.');
  // Nobody else knows the person's id, so nobody finds the page without its link.
  const name = tokenHash(`page ${session.personId} ${key}`);
  await mkdir(folderOf(service), { recursive: true });
  await writeWholeFile(join(folderOf(service), name), Buffer.from(content));
  return { link: `${service.settings.site}/api/pages/${name}` };
}

/** GET /api/pages/:name: for whoever has the link. */
export async function sendSharedPage({ service, parts, response }: Exchange): Promise<void> {
  const name = parts['name']!;
  if (!/^[0-9a-f]{64}$/.test(name)) throw notFound();
  const content = await readFile(join(folderOf(service), name)).catch(() => undefined);
  if (!content) throw notFound();
  response.writeHead(200, {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
    // It lies on the site that keeps people signed in: whatever it holds must not reach their mail.
    'Content-Security-Policy': `sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src ${service.settings.site} https: data:`,
  });
  response.end(content);
}
