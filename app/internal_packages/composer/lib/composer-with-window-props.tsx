import {
  DraftStore,
  Message,
  Platform,
  TypedAhead,
  localized,
  saveWordsOfLastRun,
} from 'quenby-exports';
import { Component, createRef } from 'react';
import type { ComposerView } from './composer-view';
import { ComposerViewForDraftClientId } from './composer-view-for-draft-client-id';

/** What the window was opened for. */
interface ComposerWindowProps {
  readonly draftJSON: object;
  readonly headerMessageId: string;
  /** Whoever has asked for this window had saved all of the draft. */
  readonly isSaved?: boolean;
  /** Begun in this window. */
  readonly newDraft?: boolean;
  /** The person may have begun to write before this window was there. */
  readonly isTypedAhead?: boolean;
  /** Why the draft is back although it was sent. */
  readonly errorMessage?: string;
  readonly errorDetail?: string;
  readonly caret?: ComposerView['props']['caret'];
}

const BEFORE_ERROR_MS = 100;

/** Everything in a composer window. */
export class ComposerWithWindowProps extends Component<object, ComposerWindowProps> {
  static readonly displayName = 'ComposerWithWindowProps';
  static readonly containerRequired = false;

  private readonly composer = createRef<InstanceType<typeof ComposerViewForDraftClientId>>();
  private stopListening: (() => void) | undefined;
  private stopGoingOn: (() => void) | undefined;
  private isMounted = true;

  constructor(props: object) {
    super(props);
    const windowProps = AppEnv.getWindowProps() as ComposerWindowProps;
    const { draftJSON, headerMessageId, isSaved } = windowProps;
    if (!draftJSON) {
      throw new Error('Initialize popout composer windows with valid draftJSON');
    }
    this.state = windowProps;
    const draft = new Message(draftJSON);
    const session = DraftStore._createSession(headerMessageId, draft);
    if (isSaved) session.catchUp().catch(error => AppEnv.reportError(error));
    // The page before this one has died.
    if (draft.body === null && !Platform.isBrowser())
      saveWordsOfLastRun(headerMessageId).catch(error => AppEnv.reportError(error));
    this.updateTitle(draft);
  }

  override componentDidMount() {
    const { draftJSON, headerMessageId, isTypedAhead } = this.state;
    this.stopGoingOn = TypedAhead.goOnFromOthers(headerMessageId, isTypedAhead);
    const { body } = draftJSON as Partial<Message>;
    // The person sees that the text is still on its way.
    if (typeof body !== 'string') AppEnv.displayWindow();
  }

  override componentDidUpdate() {
    void this.composer.current?.focus();
  }

  override componentWillUnmount() {
    this.isMounted = false;
    this.stopListening?.();
    this.stopGoingOn?.();
  }

  override render() {
    return (
      <ComposerViewForDraftClientId
        ref={this.composer}
        className="composer-full-window"
        headerMessageId={this.state.headerMessageId}
        caret={this.state.caret}
        onDraftReady={this.draftReady}
      />
    );
  }

  private readonly draftReady = async () => {
    const { headerMessageId, errorMessage, errorDetail } = this.state;
    void this.composer.current?.focus();
    const session = await DraftStore.sessionForClientId(headerMessageId);
    if (!this.isMounted) return;
    // Sent or deleted elsewhere before its text had come.
    if (!session.draft()) return AppEnv.close();
    const showSubject = () => this.updateTitle(session.draft()!);
    // It may have changed since the window was opened first.
    showSubject();
    this.stopListening = session.listen(showSubject);
    AppEnv.displayWindow();
    if (!errorMessage) return;
    setTimeout(
      () => AppEnv.showErrorDialog(errorMessage, { detail: errorDetail }),
      BEFORE_ERROR_MS,
    );
  };

  private updateTitle({ subject }: Message) {
    const fallback = this.state.newDraft ? localized('New Message') : localized('Message');
    AppEnv.getCurrentWindow().setTitle(subject.trim() || fallback);
  }
}
