import { Component, createRef, type ComponentType } from 'react';
import {
  ComponentRegistry,
  DraftStore,
  PoppedOutDrafts,
  Utils,
  type Message,
  type Thread,
} from 'quenby-exports';
import MessageItem from './message-item';

export interface MessageItemContainerProps {
  readonly thread: Thread;
  readonly message: Message;
  readonly messages: readonly Message[];
  readonly collapsed: boolean;
  /** Of a colleague's draft, which can only be read here. */
  readonly author: string | undefined;
  readonly isMostRecent: boolean;
  /** The invitation to answer joins this message below. */
  readonly isBeforeReplyArea: boolean;
  readonly scrollTo: (target: object) => void;
}

interface MessageItemContainerState {
  readonly isSending: boolean;
}

/** A message, or the composer in which a draft is being written. */
export default class MessageItemContainer extends Component<
  MessageItemContainerProps,
  MessageItemContainerState
> {
  static readonly displayName = 'MessageItemContainer';
  override state: MessageItemContainerState = this.lookUp();
  private readonly shown = createRef<{ focus?(): void }>();
  private stops: readonly (() => void)[] = [];

  override componentDidMount() {
    if (!this.props.message.draft) return;
    this.stops = [
      DraftStore.listen((change?: { readonly headerMessageId?: string }) => {
        const { headerMessageId } = this.props.message;
        if (change?.headerMessageId === headerMessageId) this.setState(this.lookUp());
      }),
      PoppedOutDrafts.onPoppedOutDraftsChange(() => this.forceUpdate()),
    ];
  }

  override shouldComponentUpdate(
    props: MessageItemContainerProps,
    state: MessageItemContainerState,
  ) {
    return !Utils.isEqualReact(props, this.props) || state.isSending !== this.state.isSending;
  }

  override componentDidUpdate({ message, thread }: MessageItemContainerProps) {
    if (message !== this.props.message || thread !== this.props.thread) {
      this.setState(this.lookUp());
    }
  }

  override componentWillUnmount() {
    for (const stop of this.stops) stop();
  }

  focus(): void {
    this.shown.current?.focus?.();
  }

  override render() {
    const { message, collapsed, author } = this.props;
    const { isSending } = this.state;
    if (isSending || !message.draft || collapsed || author) return this.renderMessage(isSending);
    if (PoppedOutDrafts.isDraftPoppedOut(message.headerMessageId)) return null;
    return this.renderComposer();
  }

  private renderMessage(pending: boolean) {
    const { thread, message, messages, collapsed, author, isMostRecent } = this.props;
    return (
      <MessageItem
        pending={pending}
        thread={thread}
        message={message}
        messages={messages}
        className={this.classNames()}
        collapsed={collapsed}
        author={author}
        isMostRecent={isMostRecent}
      />
    );
  }

  private renderComposer() {
    const [Composer] = ComponentRegistry.findComponentsMatching({
      role: 'Composer',
    }) as ComponentType<any>[];
    if (!Composer) return <span>No Composer Component Present</span>;
    const { thread, message, scrollTo } = this.props;
    return (
      <Composer
        ref={this.shown}
        headerMessageId={message.headerMessageId}
        className={this.classNames()}
        mode="inline"
        threadId={thread.id}
        scrollTo={scrollTo}
      />
    );
  }

  private classNames(): string {
    const { message, collapsed, isBeforeReplyArea } = this.props;
    const classes = [
      message.draft && 'draft',
      message.unread && 'unread',
      collapsed && 'collapsed',
      'message-item-wrap',
      isBeforeReplyArea && 'before-reply-area',
    ];
    return classes.filter(Boolean).join(' ');
  }

  private lookUp(): MessageItemContainerState {
    const { draft, headerMessageId } = this.props.message;
    // The message may have left from another computer: its copy comes while this one still waits.
    return { isSending: draft && DraftStore.isSendingDraft(headerMessageId) };
  }
}
