import {
  ComposerEditor,
  ComposerEditorPlaintext,
  ComposerSupport,
  DropZone,
  InjectedComponentSet,
  KeyCommandsRegion,
  RetinaImg,
  ScrollRegion,
  TabGroupRegion,
  useSetting,
  type ReceivedPicture,
} from 'quenby-component-kit';
import {
  Actions,
  AttachmentStore,
  Platform,
  PoppedOutDrafts,
  QuotedPicturesStore,
  TypedAhead,
  Utils,
  isComposing,
  localized,
  type File,
} from 'quenby-exports';
import {
  Component,
  createRef,
  type ComponentRef,
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PropsWithChildren,
  type ReactNode,
} from 'react';
import { ActionBar } from './action-bar';
import { AttachmentsArea } from './attachments-area';
import { ComposerHeader } from './composer-header';
import type { DraftProps, ForcedWarnings, Session } from './draft-props';
import { attachmentPathIn, filesIn, holdsFiles, pathOf } from './dropped-files';
import { Fields } from './fields';
import { goOnInItsPlace } from './go-on-in-its-place';
import { isWriting, leadKeysIntoText } from './lead-keys-into-text';
import { QuotedTextControl } from './quoted-text-control';
import type { SendActionButton } from './send-action-button';
import { isValidForSending } from './send-validation';
import { typeAgain } from './type-again';

interface ComposerViewProps extends DraftProps {
  readonly className?: string;
  /** Within a conversation. */
  readonly mode?: 'inline';
  /** Where the person was in the text when they took it to this composer. */
  readonly caret?: Caret;
}

type Caret = NonNullable<ReturnType<ComponentRef<typeof ComposerEditor>['caret']>>;

interface ComposerViewState {
  readonly isDropping: boolean;
  readonly quotedTextPresent: boolean;
  readonly quotedTextHidden: boolean;
  readonly showsQuotedPictures: boolean;
}

/** The editor also hears the keys for "Undo" and "Redo" by itself, in whichever script they write. */
function changesText(event: Event): boolean {
  // Nothing can stop a word that an input method has begun.
  if (event instanceof InputEvent) return !event.isComposing;
  if (!(event instanceof globalThis.KeyboardEvent)) return true;
  const isZorY = event.keyCode === 90 || event.keyCode === 89;
  return isWriting(event) || (isZorY && (event.ctrlKey || event.metaKey));
}

/** A draft that is younger has just been begun. */
const NEW_FOR_MS = 3000;

/** Writes a draft: its recipients, its text, its attachments, and the way to send it. */
export class ComposerView extends Component<ComposerViewProps, ComposerViewState> {
  static readonly displayName = 'ComposerView';

  override state: ComposerViewState = {
    isDropping: false,
    showsQuotedPictures: false,
    ...quotesOf(this.props.draft),
  };
  private readonly region = createRef<HTMLDivElement>();
  private readonly dropZone = createRef<DropZone>();
  private readonly header = createRef<ComposerHeader>();
  private readonly editor = createRef<ComponentRef<typeof ComposerEditor>>();
  private readonly editorWrap = createRef<HTMLDivElement>();
  private readonly sendButton = createRef<SendActionButton>();
  private liveEditor: Parameters<Session['setMountedEditor']>[0] = null;
  private isMounted = false;
  private stopListening: (() => void) | undefined;
  private stopFollowing: (() => void) | undefined;
  private stopLeadingKeys: (() => void) | undefined;
  private pressedElement: EventTarget | null = null;

  override componentDidMount() {
    this.isMounted = true;
    const { draft, session } = this.props;
    session.finishInput = async () => this.header.current?.finishRecipients();
    session.focusText = () => this.editor.current?.focus();
    for (const file of draft.files) if (Utils.shouldDisplayAsImage(file)) Actions.fetchFile(file);
    this.stopListening = TypedAhead.onGiven(headerMessageId => {
      if (headerMessageId === this.props.draft.headerMessageId) this.takeOver();
    });
    this.stopFollowing = QuotedPicturesStore.follow(draft, showsQuotedPictures =>
      this.setState({ showsQuotedPictures }),
    );
    this.stopLeadingKeys = leadKeysIntoText(this.region.current!, {
      element: this.editorWrap.current!,
      goOn: () => this.editor.current!.goOn(),
    });
    for (const type of ['core:undo', 'core:redo', 'keydown', 'beforeinput', 'paste', 'cut'])
      this.region.current!.addEventListener(type, this.keepSentText, true);
    const place = TypedAhead.placeOf(draft.headerMessageId);
    const isNew = Date.now() - Number(draft.date) < NEW_FOR_MS;
    // In a conversation somebody else may have begun it, such as an assistant, while the person writes or reads on.
    if (place === 'this window' || (!place && isNew && this.isAlone())) this.takeOver();
  }

  override componentDidUpdate() {
    const { draft } = this.props;
    if (draft.plaintext || !this.state.quotedTextHidden) return;
    // Whoever writes below a quote must see it.
    if (ComposerSupport.BaseBlockPlugins.hasNonTrailingBlockquote(draft.bodyEditorState))
      this.showQuotedText();
  }

  override componentWillUnmount() {
    this.isMounted = false;
    this.props.session.finishInput = undefined;
    this.props.session.focusText = undefined;
    // An address that is being typed would go with its field.
    void this.header.current?.finishRecipients();
    const hasKeyboard = this.region.current!.contains(document.activeElement);
    if (hasKeyboard && this.props.mode === 'inline') goOnInItsPlace(this.props);
    this.stopListening?.();
    this.stopFollowing?.();
    this.stopLeadingKeys?.();
  }

  focus(): void {
    const { draft, caret } = this.props;
    if (!this.isMounted || !this.header.current || !this.editor.current) return;
    if (TypedAhead.keepsFocusFrom(draft.headerMessageId)) return;
    if (this.region.current!.contains(document.activeElement)) return;
    if (draft.to.length === 0 || !draft.subject) this.header.current.focus();
    else if (draft.pristine) this.editor.current.focus();
    // Somebody has begun, and goes on there: in a window of its own, say.
    else if (caret) this.editor.current.focusAt(caret);
    else this.editor.current.focusEndReplyText();
  }

  readonly _isValidDraft = async (forced?: ForcedWarnings): Promise<boolean> => {
    await this.header.current?.finishRecipients();
    // Whoever attaches a large file and sends at once wants it to go along.
    if (!(await AttachmentStore.filesArrive(this.props.draft.headerMessageId))) return false;
    return isValidForSending(this.props.session, forced);
  };

  override render() {
    const { className } = this.props;
    const content = this.renderContent();
    return (
      <div className={className} onKeyDown={this.leaveByEscape}>
        <KeyCommandsRegion
          ref={this.region}
          className="composer-outer-wrap"
          tabIndex={-1}
          localHandlers={this.commands}
        >
          <TabGroupRegion className="composer-tab-group">
            <DropZone
              ref={this.dropZone}
              className="composer-inner-wrap"
              shouldAcceptDrop={({ dataTransfer }) => holdsFiles(dataTransfer)}
              onDragStateChange={state => this.setState(state)}
              onDrop={this.drop}
            >
              {this.state.isDropping && <DropToAttachCover />}
              {this.isAlone() ? (
                <ScrollRegion className="composer-scroll-region">{content}</ScrollRegion>
              ) : (
                content
              )}
              <div className="composer-action-bar-workspace-wrap">
                <InjectedComponentSet
                  matching={ACTION_BAR_WORKSPACE}
                  deferred
                  exposedProps={this.exposedProps()}
                />
              </div>
              <ActionBar
                draft={this.props.draft}
                session={this.props.session}
                isValidDraft={this._isValidDraft}
                sendButton={this.sendButton}
              />
            </DropZone>
          </TabGroupRegion>
        </KeyCommandsRegion>
      </div>
    );
  }

  /** In a window of its own, or over the page of a browser. */
  private isAlone(): boolean {
    const { headerMessageId } = this.props.draft;
    return AppEnv.isComposerWindow() || PoppedOutDrafts.isDraftPoppedOut(headerMessageId);
  }

  private exposedProps() {
    const { draft, session } = this.props;
    const { threadId, headerMessageId } = draft;
    return { draft, threadId, headerMessageId, session };
  }

  private renderContent(): ReactNode {
    const { draft, session } = this.props;
    return (
      <ComposerCentered>
        <ComposerHeader ref={this.header} draft={draft} session={session} onPopOut={this.popOut} />
        <div className="compose-body" onMouseDown={this.pressBody} onMouseUp={this.releaseBody}>
          <div ref={this.editorWrap} className="composer-editor-wrap">
            {this.renderEditor()}
          </div>
          {!draft.plaintext && (
            <QuotedTextControl {...this.state} onUnhide={() => this.showQuotedText()} />
          )}
          <AttachmentsArea draft={draft} />
        </div>
        <div className="composer-footer-region">
          <InjectedComponentSet
            matching={FOOTER}
            deferred
            direction="column"
            exposedProps={this.exposedProps()}
          />
        </div>
      </ComposerCentered>
    );
  }

  private renderEditor() {
    const { draft, session } = this.props;
    const common = {
      ref: this.editor,
      propsForPlugins: { draft, session, showsQuotedPictures: this.state.showsQuotedPictures },
      onFileReceived: (filePath: string | Promise<string>) => this.attachPath(filePath),
      onBlobReceived: (blob: globalThis.File) => this.attachBlob(blob),
      onPictureReceived: (picture: ReceivedPicture, contentId: string) =>
        this.attachCopiedPicture(picture, contentId),
      onDrop: (event: DragEvent) =>
        this.dropZone.current!._onDrop(event as DragEvent<HTMLDivElement>),
    };
    if (draft.plaintext) {
      return (
        <ComposerEditorPlaintext
          {...common}
          value={draft.body}
          onChange={body => session.changes.add({ body })}
        />
      );
    }
    return (
      <ComposerEditor
        {...common}
        hidesQuotedText={this.state.quotedTextHidden}
        value={draft.bodyEditorState}
        onUpdatedEditor={editor => {
          this.liveEditor = editor;
          session.setMountedEditor(editor);
        }}
        onChange={change =>
          session.changes.add(
            { bodyEditorState: change.value },
            { skipSaving: ComposerSupport.leavesTextAlone(change) },
          )
        }
      />
    );
  }

  /** The person has asked for this draft, and may be typing already. */
  private takeOver() {
    requestAnimationFrame(() => {
      const { mode, draft } = this.props;
      // In a browser, the conversation's composer is about to go when there is one over the page.
      const isLeft = mode === 'inline' && PoppedOutDrafts.isDraftPoppedOut(draft.headerMessageId);
      if (!this.isMounted || isLeft) return;
      const region = this.region.current!;
      const goOn = () => {
        // The composer that comes in its place takes the text.
        if (!this.isMounted) return;
        const typed = TypedAhead.take(this.props.draft.headerMessageId);
        if (!typed) return;
        typeAgain(typed, {
          element: this.editorWrap.current!,
          editor: this.liveEditor,
          focus: () => this.editor.current!.focus(),
          goOn: () => this.editor.current!.goOn(),
        });
        if (typed.isToBeSent) this.sendButton.current?.primarySend();
      };
      alignWithBottom(region);
      TypedAhead.afterWord(draft.headerMessageId, () => {
        this.focus();
        // The header draws its field first.
        if (region.contains(document.activeElement)) goOn();
        else region.addEventListener('focusin', () => queueMicrotask(goOn), { once: true });
      });
    });
  }

  private readonly popOut = () => {
    const caret = this.editor.current!.caret() ?? undefined;
    Actions.composePopoutDraft(this.props.draft.headerMessageId, { caret });
  };

  private showQuotedText() {
    this.setState({ quotedTextHidden: false });
  }

  /**
   * Whoever presses a key right after "Send" means the conversation, such as "e" to archive it, or "Undo". Until the
   * composer has gone, the text would hear it, and leave with one letter more, or without its last words.
   */
  private readonly keepSentText = (event: Event) => {
    if (!changesText(event) || !this.sendButton.current?.isSending()) return;
    event.preventDefault();
    event.stopPropagation();
  };

  /** Tab goes round within the composer, and its other keys are for writing: else none would lead out. */
  private readonly leaveByEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.ctrlKey || event.metaKey) return;
    if (event.defaultPrevented || isComposing(event.nativeEvent) || this.isAlone()) return;
    const entry = event.currentTarget.closest<HTMLElement>('[role=listitem]');
    if (!entry) return;
    // The next one closes the conversation.
    event.preventDefault();
    event.stopPropagation();
    entry.focus();
  };

  private readonly commands = {
    'composer:send-message': () => this.sendButton.current?.primarySend(),
    'composer:delete-empty-draft': () => {
      const { draft } = this.props;
      if (draft.pristine) Actions.destroyDraft(draft);
    },
    'composer:focus-to': () => this.header.current?.showAndFocusField(Fields.To),
    'composer:show-and-focus-from': () => {},
    'composer:show-and-focus-cc': () => this.header.current?.showAndFocusField(Fields.Cc),
    'composer:show-and-focus-bcc': () => this.header.current?.showAndFocusField(Fields.Bcc),
    'composer:select-attachment': () => {
      const { headerMessageId } = this.props.draft;
      Actions.selectAttachment({ headerMessageId });
    },
  };

  // ---- Clicks beside the text lead into it

  private readonly pressBody = ({ target }: MouseEvent) => {
    const isInEditor = this.editorWrap.current!.contains(target as Node);
    this.pressedElement = isInEditor ? null : target;
  };

  private readonly releaseBody = ({ target, clientY }: MouseEvent) => {
    const wasPressedHere = target === this.pressedElement;
    this.pressedElement = null;
    if (!wasPressedHere || (target as Element).closest('.composer-footer-region')) return;
    const editor = this.editor.current!;
    if (clientY < this.editorWrap.current!.getBoundingClientRect().top) editor.focus();
    else if (this.state.quotedTextHidden) editor.focusEndReplyText();
    else editor.focusEndAbsolute();
  };

  // ---- Files

  private readonly drop = (event: DragEvent) => {
    const attachmentPath = attachmentPathIn(event.dataTransfer);
    for (const file of filesIn(event.dataTransfer)) this.attachPath(pathOf(file), event);
    if (attachmentPath) this.attachPath(attachmentPath, event);
  };

  private attachPath(filePath: string | Promise<string>, drop?: DragEvent) {
    const { headerMessageId } = this.props.draft;
    Actions.addAttachment({ filePath, headerMessageId, onCreated: this.showInTextHere(drop) });
  }

  private attachCopiedPicture(picture: ReceivedPicture, contentId: string) {
    const isPath = typeof picture === 'string';
    // Any web page can say that it copied one, so only our own attachments count.
    if (isPath && !AttachmentStore.isPathOfAttachment(picture)) return;
    const filePath = isPath ? picture : Promise.resolve(picture).then(pathOf);
    Actions.addAttachment({
      filePath,
      contentId,
      headerMessageId: this.props.draft.headerMessageId,
    });
  }

  private attachBlob(blob: globalThis.File) {
    const { headerMessageId } = this.props.draft;
    const onCreated = this.showInTextHere();
    void AttachmentStore._onAddBrowserBlob({ headerMessageId, blob, onCreated });
  }

  /** A picture that was dropped or pasted belongs into the text, where it was dropped or the caret is now. */
  private showInTextHere(drop?: DragEvent) {
    const place = this.editor.current!.placeOfNextPicture(drop);
    return ({ id }: File) => {
      const { session } = this.props;
      const draft = session.draft();
      if (!this.isMounted || !draft || draft.plaintext) return;
      const file = draft.files.find(each => each.id === id);
      if (!file || !Utils.shouldDisplayAsImage(file)) return;
      const picture = Object.assign(file.clone(), { contentId: Utils.generateContentId() });
      session.changes.add({ files: draft.files.map(each => (each === file ? picture : each)) });
      this.editor.current!.insertInlineAttachment(picture, place);
    };
  }
}

const ACTION_BAR_WORKSPACE = { role: 'Composer:ActionBarWorkspace' };
const FOOTER = { role: 'Composer:Footer' };

/** As wide as the person likes messages to be. Subject and text are checked for spelling if they want that. */
function ComposerCentered({ children }: PropsWithChildren) {
  const isNarrow = useSetting('core.reading.restrictMaxWidth');
  return (
    <div
      className={isNarrow ? 'composer-centered restrict-width' : 'composer-centered'}
      spellCheck={useSetting('core.composing.spellcheck')}
    >
      {children}
    </div>
  );
}

function DropToAttachCover() {
  return (
    <div className="composer-drop-cover">
      <div className="centered">
        <RetinaImg name="composer-drop-to-attach.png" mode={RetinaImg.Mode.ContentIsMask} />
        {localized('Drop to Attach')}
      </div>
    </div>
  );
}

/** Without a quote nothing is hidden: what the person makes one later is what they write. */
function quotesOf(draft: DraftProps['draft']) {
  if (draft.plaintext) return { quotedTextPresent: false, quotedTextHidden: false };
  const { hasBlockquote, hideQuotedTextByDefault } = ComposerSupport.BaseBlockPlugins;
  const quotedTextPresent = hasBlockquote(draft.bodyEditorState);
  return {
    quotedTextPresent,
    quotedTextHidden: quotedTextPresent && hideQuotedTextByDefault(draft),
  };
}

/** The web engine's own way to do that would also move the window's columns. */
function alignWithBottom(element: HTMLElement) {
  const view = element.closest('.scroll-region-content');
  if (!view) return;
  const hidden = element.getBoundingClientRect().bottom - view.getBoundingClientRect().bottom;
  view.scrollTop += hidden / Platform.zoomOfPage();
}
