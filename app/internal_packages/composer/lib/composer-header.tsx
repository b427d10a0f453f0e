/*
 * Draws the fields that address a draft. The state holds just which fields are shown; what they
 * contain comes from the draft, and edits go to the session, whose changed draft is expected back
 * through the props. Fields appear because someone asks for them or because they have been filled
 * from elsewhere, and go away when emptied. Two maps, filled by refs, let the methods for focus
 * and for finishing input reach what is on the screen.
 */
import { ParticipantsTextField, TabGroupContext } from 'quenby-component-kit';
import { Actions, localized, type Message } from 'quenby-exports';
import { Component, type ContextType } from 'react';
import { ScopedFromField } from './account-contact-field';
import { ComposerHeaderActions } from './composer-header-actions';
import type { Draft, DraftProps } from './draft-props';
import { Fields, type Field } from './fields';

interface ComposerHeaderProps extends DraftProps {
  readonly onPopOut: () => void;
}

interface ComposerHeaderState {
  readonly enabledFields: readonly Field[];
}

type Recipients = Partial<Pick<Message, 'to' | 'cc' | 'bcc' | 'replyTo' | 'from'>>;

/** In their order on the screen. */
const RECIPIENTS = [
  { field: Fields.To, kind: 'to', label: () => localized('To') },
  { field: Fields.Cc, kind: 'cc', label: () => localized('Cc') },
  { field: Fields.Bcc, kind: 'bcc', label: () => localized('Bcc') },
  { field: Fields.ReplyTo, kind: 'replyTo', label: () => localized('Reply-To') },
] as const;

/** What the header shows of a draft. Its text changes with every key. */
const SHOWN = ['to', 'cc', 'bcc', 'replyTo', 'from', 'subject', 'accountId', 'threadId'] as const;

/** Who gets the draft, who sends it, and what it is about. */
export class ComposerHeader extends Component<ComposerHeaderProps, ComposerHeaderState> {
  static readonly displayName = 'ComposerHeader';
  static override readonly contextType = TabGroupContext;
  declare context: ContextType<typeof TabGroupContext>;

  /**
   * Worked out from the draft once. Later drafts can add fields through showFilledFields but take
   * none away.
   */
  override state: ComposerHeaderState = { enabledFields: firstFieldsOf(this.props.draft) };
  private readonly elements = new Map<Field, HTMLElement>();
  /**
   * Kept apart from the elements, since a recipient field has its own ways to take the focus and
   * to finish input, while its entry in the other map is just the element around it.
   */
  private readonly recipientFields = new Map<Field, ParticipantsTextField>();

  /**
   * Compares by identity, so a list of recipients changed in place would go unnoticed. Whatever
   * else of the draft is to be shown has to be named in SHOWN, or it stays as it was at the last
   * render. A new onPopOut alone does not cause a render either.
   */
  override shouldComponentUpdate(props: DraftProps, state: ComposerHeaderState) {
    return (
      state.enabledFields !== this.state.enabledFields ||
      props.session !== this.props.session ||
      SHOWN.some(name => props.draft[name] !== this.props.draft[name])
    );
  }

  /**
   * This may set the state again, but it comes to an end: the added fields are then among the
   * enabled ones, and the next pass finds nothing to add.
   */
  override componentDidUpdate() {
    this.showFilledFields();
  }

  readonly showAndFocusField = (field: Field): void => {
    // Taking the field out before adding it prevents duplicates. Its place in the list does not
    // matter, because render goes by RECIPIENTS.
    this.setState(
      ({ enabledFields }) => ({ enabledFields: [...without(enabledFields, field), field] }),
      () => {
        // Runs after the update, as a field that was hidden has no element before it.
        const recipients = this.recipientFields.get(field);
        if (recipients) recipients.focus();
        else this.elements.get(field)?.focus();
      },
    );
  };

  readonly hideField = (field: Field): void => {
    // The focus has to move while the field still exists, or it would be lost with the element.
    if (this.elements.get(field)?.contains(document.activeElement)) this.context?.shiftFocus(-1);
    // A field that still has recipients in the draft would be brought back by showFilledFields
    // right after this update.
    this.setState(({ enabledFields }) => ({ enabledFields: without(enabledFields, field) }));
  };

  /**
   * A draft without recipients starts at To, any other at its subject. Where the subject is
   * hidden, as in most replies, the focus stays where it is.
   */
  focus(): void {
    if (this.props.draft.to.length === 0) this.showAndFocusField(Fields.To);
    else this.elements.get(Fields.Subject)?.focus();
  }

  /** Resolves when everything that was typed stands among the recipients. */
  async finishRecipients(): Promise<void> {
    // Fields that are hidden have no entry in the map, so this waits for the visible ones alone.
    await Promise.all([...this.recipientFields.values()].map(field => field.finishInput()));
  }

  override render() {
    const { draft, session } = this.props;
    const { enabledFields } = this.state;
    return (
      <div className="composer-header" role="group" aria-label={localized('Message addressing')}>
        <ComposerHeaderActions
          headerMessageId={draft.headerMessageId}
          enabledFields={enabledFields}
          onShowAndFocusField={this.showAndFocusField}
          onPopOut={this.props.onPopOut}
        />
        <div className="composer-participants">
          {RECIPIENTS.filter(({ field }) => enabledFields.includes(field)).map(recipients =>
            this.renderRecipients(recipients),
          )}
          <ScopedFromField
            draft={draft}
            session={session}
            value={draft.from[0]}
            onChange={this.changeParticipants}
          />
        </div>
        {enabledFields.includes(Fields.Subject) && this.renderSubject()}
      </div>
    );
  }

  private renderRecipients({ field, kind, label }: (typeof RECIPIENTS)[number]) {
    // Each field gets all four lists, not just its own. For the moment of a change it can ask
    // participantsNow, which prefers the session's draft to the one last rendered.
    const { to, cc, bcc, replyTo } = this.props.draft;
    return (
      <div key={field} ref={element => this.keep(this.elements, field, element)}>
        <ParticipantsTextField
          ref={recipients => this.keep(this.recipientFields, field, recipients)}
          className={`composer-participant-field ${kind}-field`}
          field={kind}
          label={label()}
          participants={{ to, cc, bcc, replyTo }}
          participantsNow={() => this.props.session.draft() ?? this.props.draft}
          change={this.changeParticipants}
          onEmptied={field === Fields.To ? undefined : () => this.hideField(field)}
        />
      </div>
    );
  }

  private renderSubject() {
    const { draft, session } = this.props;
    return (
      <div className="compose-subject-wrap">
        <label className="visually-hidden" htmlFor="composer-subject">
          {localized('Subject')}
        </label>
        <input
          ref={element => this.keep(this.elements, Fields.Subject, element)}
          type="text"
          id="composer-subject"
          name="subject"
          autoComplete="off"
          // An empty field keeps to the interface.
          dir={draft.subject ? 'auto' : undefined}
          placeholder={localized('Subject')}
          value={draft.subject}
          onChange={event => session.changes.add({ subject: event.target.value })}
        />
      </div>
    );
  }

  /**
   * Shared by the recipient fields and the sender. The session has the change before the action
   * tells others about it.
   */
  private readonly changeParticipants = (changes: Recipients) => {
    const { draft, session } = this.props;
    session.changes.add(changes);
    Actions.draftParticipantsChanged(draft.id, changes);
  };

  /** Others may have added recipients. */
  private showFilledFields() {
    const { enabledFields } = this.state;
    // If the new sender's account adds archive@client to bcc while Bcc is hidden, the field
    // appears here, so nobody gets a copy unseen.
    const filled = RECIPIENTS.filter(
      ({ field, kind }) => this.props.draft[kind].length > 0 && !enabledFields.includes(field),
    ).map(({ field }) => field);
    if (filled.length > 0) this.setState({ enabledFields: [...enabledFields, ...filled] });
  }

  /**
   * The refs are new functions at each render, so React first calls the old one with null and then
   * the new one with the part. The entry is deleted and set again, and after the field is gone it
   * stays deleted.
   */
  private keep<Part>(parts: Map<Field, Part>, field: Field, part: Part | null) {
    if (part) parts.set(field, part);
    else parts.delete(field);
  }
}

/**
 * To is always among them, the other recipient fields if they are filled. A reply with a subject
 * and one cc starts with To, Cc and From.
 */
function firstFieldsOf(draft: Draft): readonly Field[] {
  const filled = RECIPIENTS.filter(
    ({ field, kind }) => field === Fields.To || draft[kind].length > 0,
  ).map(({ field }) => field);
  // The subject is left out only for a reply that has one and is not a forward. A subject of
  // nothing but spaces counts as missing.
  const needsSubject =
    !draft.subject.trim() || draft.isForwarded() || !draft.replyToHeaderMessageId;
  return [...filled, Fields.From, ...(needsSubject ? [Fields.Subject] : [])];
}

/**
 * Gives a new list even when the field was not in it, so the comparison by identity in
 * shouldComponentUpdate sees a change.
 */
function without(fields: readonly Field[], field: Field): readonly Field[] {
  return fields.filter(other => other !== field);
}
