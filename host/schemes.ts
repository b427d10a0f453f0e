import { readFile } from 'node:fs/promises';
import type { FileHandler, ServedFile } from './contract';
import type { SchemeAnswer, SchemeRequest } from './page-link';

/** Below this host lie the images among the attachments. */
export const ATTACHMENT_HOST = 'attachment';

/**
 * `quenby://<host>/<path>`: files for message frames, which reach nothing else of ours. Chromium
 * knows no such scheme; it pauses the request, and the answer goes back over the debugging pipe.
 */
export class QuenbyScheme {
  private readonly handlers = new Map<string, FileHandler>();

  serve(host: string, handler: FileHandler) {
    this.handlers.set(host, handler);
  }

  async answer(request: SchemeRequest): Promise<SchemeAnswer> {
    const [, host, path] = /^quenby:\/*([^/]*)\/*(.*)$/s.exec(request.url) ?? [];
    // An attachment is a stranger's file: shown as a picture it can do nothing, as a page or style
    // sheet it could.
    if (host === undefined || (host === ATTACHMENT_HOST && request.resourceType !== 'Image')) {
      return NOT_FOUND;
    }
    const handler = this.handlers.get(host);
    const file = await (handler ? handler(path!) : this.handlers.get('*')?.(`${host}/${path}`));
    return file ? answerWith(file) : NOT_FOUND;
  }
}

const NOT_FOUND: SchemeAnswer = {
  responseCode: 404,
  responseHeaders: [{ name: 'Content-Type', value: 'text/plain' }],
  body: Buffer.from('Not Found').toString('base64'),
};

async function answerWith({ contentType, body }: ServedFile): Promise<SchemeAnswer> {
  const bytes =
    typeof body === 'string' || body instanceof Uint8Array
      ? Buffer.from(body as string)
      : await readFile(body.file);
  return {
    responseCode: 200,
    responseHeaders: contentType ? [{ name: 'Content-Type', value: contentType }] : [],
    body: bytes.toString('base64'),
  };
}
