import { ButtonDropdown, Menu, RetinaImg } from 'quenby-component-kit';
import { Actions, DraftStore, SendActionsStore, SoundRegistry, localized } from 'quenby-exports';
import { Component } from 'react';
import type { Draft, IsValidDraft } from './draft-props';

interface SendActionButtonProps {
  readonly draft: Draft;
  readonly isValidDraft: IsValidDraft;
}

type SendActions = ReturnType<typeof SendActionsStore.orderedSendActionsForDraft>;
type SendAction = SendActions[number];

interface SendActionButtonState {
  readonly sendActions: SendActions;
  /** It may have to wait for recipients, files and the last save. */
  readonly isSending: boolean;
}

/** Sends the draft in the way that the person prefers, and offers the others. */
export class SendActionButton extends Component<SendActionButtonProps, SendActionButtonState> {
  static readonly displayName = 'SendActionButton';
  static readonly containerRequired = false;

  /** Which ways there are may depend on what the person has just written. */
  static readonly getDerivedStateFromProps = actionsFor;

  override state: SendActionButtonState = { ...actionsFor(this.props), isSending: false };
  private stops: readonly (() => void)[] = [];
  /** The person may still be reading a question. */
  private isChecking = false;

  override componentDidMount() {
    this.stops = [
      SendActionsStore.listen(() => this.setState({})),
      DraftStore.listen(() => this.followSending()),
    ];
  }

  override shouldComponentUpdate(_props: SendActionButtonProps, next: SendActionButtonState) {
    return keysOf(next) !== keysOf(this.state) || next.isSending !== this.state.isSending;
  }

  override componentWillUnmount() {
    for (const stop of this.stops) stop();
  }

  primarySend(): void {
    void this.send(this.state.sendActions[0]!);
  }

  /** From the press on, although the message is still being checked and saved. */
  isSending(): boolean {
    return this.isChecking || DraftStore.isSendingDraft(this.props.draft.headerMessageId);
  }

  override render() {
    const { sendActions, isSending } = this.state;
    const [first, ...others] = sendActions;
    return (
      <ButtonDropdown
        className={`btn-send btn-emphasis ${others.length === 0 ? 'has-one-way' : ''}`}
        style={{ order: -100 }}
        primaryItem={<SendActionFace action={first!} isSending={isSending} />}
        primaryTitle={localized(first!.title)}
        primaryClick={() => this.primarySend()}
        closeOnMenuClick
        menu={
          <Menu<SendAction>
            items={others}
            itemKey={({ configKey }) => configKey}
            itemContent={action => <SendActionFace action={action} />}
            onSelect={action => void this.send(action)}
          />
        }
      />
    );
  }

  private async send({ configKey: actionKey }: SendAction) {
    if (this.isChecking) return;
    this.isChecking = true;
    this.followSending();
    try {
      if (!(await this.props.isValidDraft())) return;
    } finally {
      this.isChecking = false;
      this.followSending();
    }
    if (AppEnv.config.get('core.sending.sounds')) void SoundRegistry.playSound('hit-send');
    Actions.sendDraft(this.props.draft.headerMessageId, { actionKey });
    this.followSending();
  }

  private followSending() {
    this.setState({ isSending: this.isSending() });
  }
}

interface SendActionFaceProps {
  readonly action: SendAction;
  readonly isSending?: boolean;
}

function SendActionFace({ action: { title, iconUrl }, isSending = false }: SendActionFaceProps) {
  return (
    <span
      className="send-action-face"
      // An icon says what else it does.
      aria-label={iconUrl && localized(title)}
      aria-busy={isSending}
    >
      <RetinaImg
        name={isSending ? 'inline-loading-spinner.gif' : 'icon-composer-send.png'}
        mode={RetinaImg.Mode.ContentIsMask}
        aria-hidden
      />
      <span className="text">
        {localized('Send')}
        {iconUrl && '\u00a0+\u00a0'}
      </span>
      {iconUrl && <RetinaImg url={iconUrl} mode={RetinaImg.Mode.ContentIsMask} />}
    </span>
  );
}

function actionsFor({ draft }: SendActionButtonProps): Pick<SendActionButtonState, 'sendActions'> {
  return { sendActions: SendActionsStore.orderedSendActionsForDraft(draft) };
}

function keysOf({ sendActions }: SendActionButtonState): string {
  return sendActions.map(({ configKey }) => configKey).join(' ');
}
