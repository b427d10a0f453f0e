import { withColon } from '../intl';
import type { AttachedMessage } from '../services/attached-message';
import { DocumentPage } from './document-page';

/** A message that came as a file, as the reading pane shows one whose remote content is blocked. */
export function AttachedMail({ message }: { readonly message: AttachedMessage }) {
  return (
    <div className="attachment-preview-mail">
      <dl>
        {message.headers.map(([name, text]) => [
          <dt key={`${name}-name`}>{withColon(name)}</dt>,
          <dd key={name} dir="auto">
            {text}
          </dd>,
        ])}
      </dl>
      <DocumentPage html={message.html} isMail />
    </div>
  );
}
