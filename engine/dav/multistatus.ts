import type { DavAnswer } from './dav-connection';
import { DavFailure } from './dav-connection';
import { childrenNamed, descend, readXml, type XmlElement } from './dav-xml';

export interface DavResponse {
  /** Absolute, as the server writes it. */
  readonly url: URL;
  /** 404 for what is gone; 200 when the response only has properties. */
  readonly status: number;
  /** Those that were found, by names such as "d:getetag". */
  readonly properties: ReadonlyMap<string, XmlElement>;
}

export interface Multistatus {
  readonly responses: readonly DavResponse[];
  readonly syncToken: string | null;
}

/** There may be thousands, and somebody waiting for a click. */
const RESPONSES_AT_ONCE = 500;

/** An answer without anything in it may end where it begins. */
const END = /<(?:\/[^<>]*multistatus\s*|[^<>/]*multistatus\s[^<>]*\/)>\s*$/;

/** Fails when the answer is none, or was cut off: what it leaves out must not count as gone. */
export async function readMultistatus(answer: DavAnswer): Promise<Multistatus> {
  const root = answer.status === 207 ? await readXml(answer.text) : null;
  if (root?.name !== 'd:multistatus' || !END.test(answer.text)) {
    throw new DavFailure('Reading an answer', answer);
  }
  const responses: DavResponse[] = [];
  for (const [index, response] of childrenNamed(root, 'd:response').entries()) {
    if (index % RESPONSES_AT_ONCE === 0) await new Promise(resolve => setImmediate(resolve));
    const href = descend(response, 'd:href')?.text.trim();
    if (!href) continue;
    const status = statusOf(descend(response, 'd:status'));
    const url = new URL(href, answer.url);
    responses.push({ url, status, properties: foundProperties(response) });
  }
  return { responses, syncToken: descend(root, 'd:sync-token')?.text.trim() || null };
}

function foundProperties(response: XmlElement): Map<string, XmlElement> {
  const found = childrenNamed(response, 'd:propstat').filter(
    propstat => statusOf(descend(propstat, 'd:status')) === 200,
  );
  const properties = found.flatMap(propstat => descend(propstat, 'd:prop')?.children ?? []);
  return new Map(properties.map(property => [property.name, property]));
}

/** Such as "HTTP/1.1 404 Not Found". */
function statusOf(element: XmlElement | undefined): number {
  return Number(/\s(\d{3})(?:\s|$)/.exec(element?.text ?? '')?.[1] ?? 200);
}
