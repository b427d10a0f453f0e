import { localized, portalEmailURL } from 'quenby-exports';

/** In a browser: where its mailboxes come from. */
export function WebMailboxesNote() {
  return (
    <div className="web-mailboxes-note platform-note">
      <p>
        {localized(
          'Your mailboxes come from your Kestova account: your own mailbox, plus any mailbox you were given access to. They appear here after you sign in.',
        )}
      </p>
      <p>
        {localized(
          'Owners manage mailboxes and who can use them on the Email page of the Kestova portal.',
        )}{' '}
        <a href={portalEmailURL()} target="_blank" rel="noopener noreferrer">
          {localized('Open the Kestova portal')}
        </a>
      </p>
    </div>
  );
}
WebMailboxesNote.displayName = 'WebMailboxesNote';
