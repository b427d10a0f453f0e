import { askHost, onHostNews, tellHost } from './host-requests';

/** Their answers never have a body, and a `Response` refuses one. */
const BODILESS = [204, 205, 304];

/**
 * `fetch` without the limits of a page: any server answers, and every header can be read and set.
 * The browser build has only its own `fetch`.
 */
export async function fetchFromAnywhere(
  input: string | URL,
  init: RequestInit = {},
): Promise<Response> {
  if (!window.quenbyHost) return fetch(input, init);
  // The browser's own class knows how a form is written, and which type it has then.
  const request = new Request(input, init);
  request.signal.throwIfAborted();
  const content = new Uint8Array(await request.arrayBuffer());
  const headers = new Headers(request.headers);
  // It also left out the headers that pages may not set.
  for (const [name, value] of new Headers(init.headers)) headers.set(name, value);

  const id = crypto.randomUUID();
  const body = incomingBody(id);
  request.signal.addEventListener('abort', () => tellHost('http:cancel', id), { once: true });
  const answer = await askHost('http:request', id, {
    url: request.url,
    method: request.method,
    headers: [...headers],
    body: content.length > 0 ? content : null,
    redirect: request.redirect,
  }).catch(error => {
    request.signal.throwIfAborted();
    throw error;
  });
  const response = new Response(BODILESS.includes(answer.status) ? null : body, {
    status: answer.status,
    statusText: answer.statusText,
    headers: answer.headers.map(([...header]) => header),
  });
  return Object.defineProperties(response, {
    url: { value: answer.url },
    redirected: { value: answer.wasRedirected },
  });
}

/** What the host sends for this request, in the order in which it arrives. */
function incomingBody(id: string): ReadableStream<Uint8Array> {
  let stopListening = () => {};
  return new ReadableStream({
    start(controller) {
      const subscriptions = [
        onHostNews('http:data', (request, bytes) => {
          if (request === id) controller.enqueue(bytes);
        }),
        onHostNews('http:end', (request, error) => {
          if (request !== id) return;
          stopListening();
          if (error === null) controller.close();
          else controller.error(new TypeError(error));
        }),
      ];
      stopListening = () => subscriptions.forEach(unsubscribe => unsubscribe());
    },
    cancel() {
      stopListening();
      tellHost('http:cancel', id);
    },
  });
}
