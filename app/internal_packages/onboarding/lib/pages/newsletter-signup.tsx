/*
 * Draws the newsletter choice whose state and requests belong to the hook that is handed in. The
 * status picks the control: a spinner during a request, a retry button after a failure, and
 * otherwise the checkbox.
 */
import { RetinaImg } from 'quenby-component-kit';
import { IdentityStore, localized } from 'quenby-exports';
import type { Newsletter } from './use-newsletter';

/**
 * Joins the label to the checkbox. While the spinner or the retry button is shown no element has
 * this id, so a click on the label does nothing.
 */
const BOX = 'newsletter';

/** For those who are signed in to the hosted service, which sends it. */
export function NewsletterSignup({ newsletter }: { readonly newsletter: Newsletter }) {
  if (!IdentityStore.identity()) return null;
  return (
    <div className="box-with-label">
      <NewsletterControl {...newsletter} />
      <label htmlFor={BOX}>
        {localized('Notify me about new features and plugins via this email address.')}
      </label>
    </div>
  );
}

function NewsletterControl({ status, isWanted, want, ask }: Newsletter) {
  if (status === 'Pending') {
    return <RetinaImg name="inline-loading-spinner.gif" style={{ width: 14, height: 14 }} />;
  }
  if (status === 'Error') {
    return (
      <button className="btn btn-small" onClick={ask}>
        {localized('Retry')}
      </button>
    );
  }
  return (
    <input
      id={BOX}
      type="checkbox"
      checked={isWanted}
      onChange={event => want(event.target.checked)}
    />
  );
}
