import { InjectedComponentSet, ListTabular } from 'quenby-component-kit';
import { Utils, localized } from 'quenby-exports';
import type { ListedDraft } from './listed-draft';

const { Column } = ListTabular;
const DRAFT_STATUS = { role: 'DraftList:DraftStatus' };

/** A draft quotes whole conversations: its beginning must do, which may be mostly markup. */
const READ_OF_BODY = 4000;
const SHOWN_OF_BODY = 200;
/** Where the text was cut: its first character would show. */
const UNFINISHED_TAG = /<[^<>]*$/;
/** Words on both sides would run together. */
const LINE_ENDS = /<(?:br|\/(?:div|p|li|tr|td|h\d))\b/gi;

const participants = new Column<ListedDraft>({
  name: 'Participants',
  width: 200,
  resolver: ({ to, cc, bcc }) => {
    const recipients = [...to, ...cc, ...bcc];
    return recipients.length > 0 ? (
      <div className="participants" dir="auto">
        {recipients.map(recipient => recipient.displayName()).join(', ')}
      </div>
    ) : (
      <div className="participants no-recipients">{localized('(No Recipients)')}</div>
    );
  },
});

const contents = new Column<ListedDraft>({
  name: 'Contents',
  flex: 4,
  resolver: ({ subject, body, files }) => (
    <span className="details">
      {subject.trim() ? (
        <span className="subject" dir="auto">
          {subject}
        </span>
      ) : (
        <span className="subject no-subject">{localized('(No Subject)')}</span>
      )}
      <span className="snippet" dir="auto">
        {snippetOf(body)}
      </span>
      {files.length > 0 && <span className="thread-icon thread-icon-attachment" />}
    </span>
  ),
});

const state = new Column<ListedDraft>({
  name: 'State',
  resolver: draft => (
    <InjectedComponentSet
      inline
      containersRequired={false}
      matching={DRAFT_STATUS}
      className="draft-list-injected-state"
      exposedProps={{ draft }}
    />
  ),
});

export const columns = [participants, contents, state];

function snippetOf(body: unknown): string {
  if (typeof body !== 'string') return '';
  try {
    const start = body.slice(0, READ_OF_BODY).replace(UNFINISHED_TAG, '');
    const spaced = start.replace(LINE_ENDS, ' $&');
    return Utils.extractTextFromHtml(spaced).slice(0, SHOWN_OF_BODY);
  } catch {
    return '';
  }
}
