/*
 * Answers `http:request` in two parts: the status and headers go back as the reply, while the body
 * follows as `http:data` messages under the same id and closes with `http:end`, whose error is
 * null on success. A map keeps one `AbortController` per running id. A cancel or the end of the
 * page aborts its signal, which covers both the wait for the headers and the reading of the body.
 */
import type { HttpAnswer, HttpRequest } from '../app/src/platform/host-requests';
import type { PageServices } from './page-services';

/**
 * Fetches for the pages what their own origin may not: answers of other servers, with all headers.
 * No cookies are kept or sent.
 */
export function answerHttpRequests(pages: PageServices) {
  const running = new Map<string, AbortController>();

  pages.answer('http:request', async (window, id, request) => {
    const abort = new AbortController();
    running.set(id, abort);
    const keepPage = pages.whenPageEnds(window, () => abort.abort());
    const finish = () => {
      keepPage();
      running.delete(id);
    };
    try {
      const response = await send(request, abort.signal);
      // Not awaited, so that the page has the status and headers while the body still streams. A
      // stream that breaks does not reach the catch below: `relay` reports it through `end`.
      void relay(response, {
        data: bytes => pages.tell(window, 'http:data', id, bytes),
        end: error => {
          finish();
          pages.tell(window, 'http:end', id, error);
        },
      });
      return factsOf(response);
    } catch (error) {
      finish();
      const { message, cause } = error as Error;
      // The library's own text is "fetch failed"; the cause names the reason.
      const reason = cause instanceof Error ? cause : new Error(message);
      pages.tell(window, 'http:end', id, reason.message);
      throw reason;
    }
  });
  // An id that has already finished is no longer in the map, and cancelling it does nothing.
  pages.hear('http:cancel', (_window, id) => running.get(id)?.abort());
}

function send({ url, method, headers, body, redirect }: HttpRequest, signal: AbortSignal) {
  if (!/^https?:/i.test(url)) throw new Error(`Only web addresses can be fetched, not ${url}`);
  return fetch(url, {
    method,
    headers: headers.map(([name, value]) => [name, value] as [string, string]),
    body,
    redirect,
    signal,
  });
}

function factsOf(response: Response): HttpAnswer {
  return {
    url: response.url,
    status: response.status,
    statusText: response.statusText,
    headers: [...response.headers],
    wasRedirected: response.redirected,
  };
}

async function relay(
  response: Response,
  to: { data(bytes: Uint8Array): void; end(error: string | null): void },
) {
  try {
    // A response without a body, such as a 204, has null here and goes straight to `end(null)`.
    for await (const bytes of response.body ?? []) to.data(bytes);
    to.end(null);
  } catch (error) {
    to.end((error as Error).message);
  }
}
