import type { ChromiumPage } from './chromium-page';
import type { PageLink } from './page-link';

/** Lets the page link answer what a page, or a message in it, asks of `quenby:` addresses. */
export function answerSchemeRequests(page: ChromiumPage, link: PageLink) {
  page.on('event', async (method, params) => {
    if (method !== 'Fetch.requestPaused') return;
    const { requestId, request, resourceType } = params;
    if (!request.url.startsWith('quenby:')) return;
    const answer = await link.answerSchemeRequest({ url: request.url, resourceType });
    page.tell('Fetch.fulfillRequest', { requestId, ...answer });
  });
  page.tell('Fetch.enable', { patterns: [{ urlPattern: 'quenby://*' }] });
}
