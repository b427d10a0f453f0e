import { localized } from '../language/localized';
import { UnprovenCertificate } from '../mailboxes/unproven-certificate';
import type { NotAccepted } from '../not-accepted';
import { html } from './markup';

const NAME = 'trusted-certificate';

/** The fingerprints of certificates that the person trusts. */
export function trustedIn(form: URLSearchParams): readonly string[] {
  return form.getAll(NAME);
}

/** For a form that was sent in vain: a box for the certificate that was refused, if that was the reason. */
export function certificateChoice(form: URLSearchParams, error: NotAccepted | undefined) {
  if (!(error instanceof UnprovenCertificate)) return undefined;
  const { host, fingerprint } = error;
  // A mailbox has two servers, and each can have its own.
  const others = new Set(trustedIn(form));
  return html`${[...others].map(
      other => html`<input type="hidden" name="${NAME}" value="${other}" />`,
    )}
    <label class="choice">
      <input type="checkbox" name="${NAME}" value="${fingerprint}" />
      ${localized('Trust this certificate of %@', host)}
      <small>
        ${localized(
          'Nobody vouches for it. Ask whoever runs the server whether this is its fingerprint: %@',
          fingerprint,
        )}
      </small>
    </label>`;
}
