import { localized } from '../language/localized';
import { html } from './markup';
import type { Visitor } from './portal-visits';

/** Below each page for people who are signed in. */
export function portalLinks({ formToken }: Visitor) {
  return html`<nav>
    <a href="/">${localized('Mail')}</a>
    <a href="/portal/mail">${localized('Mailboxes')}</a>
    <a href="/portal/security">${localized('Security')}</a>
    <form method="post" action="/portal/sign-out">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="link">${localized('Leave these pages')}</button>
    </form>
  </nav>`;
}
