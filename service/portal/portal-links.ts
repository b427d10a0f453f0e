import { html } from './markup';
import type { Visitor } from './portal-visits';

/** Below each page for people who are signed in. */
export function portalLinks({ formToken }: Visitor) {
  return html`<nav>
    <a href="/">Mail</a>
    <a href="/portal/mail">Mailboxes</a>
    <a href="/portal/security">Security</a>
    <form method="post" action="/portal/sign-out">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="link">Leave these pages</button>
    </form>
  </nav>`;
}
