import { Component } from 'react';
import { InjectedComponentSet, pressable } from 'quenby-component-kit';
import {
  MessageBodyProcessor,
  Platform,
  QuotedHTMLTransformer,
  localized,
  type Message,
} from 'quenby-exports';
import { bodyWithFiles, type Downloads } from './body-with-files';
import { bringsOtherMail } from './brings-other-mail';
import EmailFrame from './email-frame';
import { MissingBody } from './missing-body';
import { openWholeMessage } from './whole-message-page';

interface MessageItemBodyProps {
  readonly message: Message;
  readonly downloads: Downloads;
}

interface MessageItemBodyState {
  readonly showQuotedText: boolean;
  /** None until the message has been processed. */
  readonly processedBody: string | null;
  readonly clipped: boolean;
}

/** What a message says, with its pictures, and without what it repeats of earlier ones. */
export default class MessageItemBody extends Component<MessageItemBodyProps, MessageItemBodyState> {
  static readonly displayName = 'MessageItemBody';
  private stopFollowing = () => {};
  private isMounted = false;

  constructor(props: MessageItemBodyProps) {
    super(props);
    const cached = MessageBodyProcessor.retrieveCached(props.message);
    this.state = {
      // A forwarded message lies within a quotation.
      showQuotedText: bringsOtherMail(props.message),
      processedBody: cached?.body ?? null,
      clipped: cached?.clipped ?? false,
    };
  }

  override componentDidMount() {
    this.isMounted = true;
    this.follow({ sendInitial: this.state.processedBody === null });
  }

  override componentDidUpdate({ message: before }: MessageItemBodyProps) {
    const { message } = this.props;
    if (message.id !== before.id) {
      this.stopFollowing();
      this.follow({ sendInitial: true });
    } else if (typeof message.body === 'string' && message.body !== before.body) {
      void MessageBodyProcessor.updateCacheForMessage(message);
    }
  }

  override componentWillUnmount() {
    this.isMounted = false;
    this.stopFollowing();
  }

  override render() {
    const { message, downloads } = this.props;
    const { processedBody, clipped, showQuotedText } = this.state;
    const isLoaded = typeof message.body === 'string' && processedBody !== null;
    return (
      <span>
        <InjectedComponentSet
          matching={{ role: 'message:BodyHeader' }}
          exposedProps={{ message, processedBody }}
          direction="column"
          style={{ width: '100%' }}
        />
        {isLoaded ? (
          <EmailFrame
            message={message}
            content={
              message.plaintext
                ? processedBody
                : bodyWithFiles(processedBody, message.files, downloads)
            }
            showQuotedText={showQuotedText}
          />
        ) : (
          <MissingBody message={message} />
        )}
        <ConditionalQuotedTextControl
          // Nothing is ever left out of plain text.
          body={message.plaintext ? '' : (processedBody ?? '')}
          onClick={() => this.setState({ showQuotedText: !showQuotedText })}
        />
        {clipped && (
          <a className="message-clipped" {...pressable(() => void this.showAll())}>
            {localized('[Message Clipped - Show All]')}
          </a>
        )}
      </span>
    );
  }

  private follow({ sendInitial }: { readonly sendInitial: boolean }) {
    this.stopFollowing = MessageBodyProcessor.subscribe(
      this.props.message,
      sendInitial,
      ({ body, clipped }) => this.setState({ processedBody: body, clipped }),
    );
  }

  private async showAll() {
    const { message, downloads } = this.props;
    if (!Platform.isBrowser()) return openWholeMessage(message, downloads);
    const { body } = await MessageBodyProcessor.processUnclipped(message);
    if (this.isMounted) this.setState({ processedBody: body, clipped: false });
  }
}

interface QuotedTextControlProps {
  readonly body: string;
  readonly onClick: () => void;
}

/** Shows and hides what has been left out of a message, if anything has. */
class ConditionalQuotedTextControl extends Component<QuotedTextControlProps> {
  static readonly displayName = 'ConditionalQuotedTextControl';

  override shouldComponentUpdate({ body }: QuotedTextControlProps) {
    return body !== this.props.body;
  }

  override render() {
    if (!QuotedHTMLTransformer.hidesContent(this.props.body)) return null;
    return (
      <a
        className="quoted-text-control"
        title={localized('Show or hide quoted text')}
        // The one of the last drawing would no longer turn the text.
        {...pressable(() => this.props.onClick())}
      >
        <span className="dots">•••</span>
      </a>
    );
  }
}
