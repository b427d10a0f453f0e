import { ButtonDropdown, Menu, RetinaImg } from 'quenby-component-kit';
import { Actions, SendActionsStore, SoundRegistry, localized } from 'quenby-exports';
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
}

/** Sends the draft in the way that the person prefers, and offers the others. */
export class SendActionButton extends Component<SendActionButtonProps, SendActionButtonState> {
  static readonly displayName = 'SendActionButton';
  static readonly containerRequired = false;

  /** Which ways there are may depend on what the person has just written. */
  static readonly getDerivedStateFromProps = actionsFor;

  override state: SendActionButtonState = actionsFor(this.props);
  private stopListening: (() => void) | undefined;
  /** The person may still be reading a question. */
  private isChecking = false;

  override componentDidMount() {
    this.stopListening = SendActionsStore.listen(() => this.setState({}));
  }

  override shouldComponentUpdate(_props: SendActionButtonProps, next: SendActionButtonState) {
    return keysOf(next) !== keysOf(this.state);
  }

  override componentWillUnmount() {
    this.stopListening?.();
  }

  primarySend(): void {
    void this.send(this.state.sendActions[0]!);
  }

  override render() {
    const [first, ...others] = this.state.sendActions;
    return (
      <ButtonDropdown
        className={`btn-send btn-emphasis ${others.length === 0 ? 'has-one-way' : ''}`}
        style={{ order: -100 }}
        primaryItem={<SendActionFace action={first!} />}
        primaryTitle={first!.title}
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
    try {
      if (!(await this.props.isValidDraft())) return;
    } finally {
      this.isChecking = false;
    }
    if (AppEnv.config.get('core.sending.sounds')) void SoundRegistry.playSound('hit-send');
    Actions.sendDraft(this.props.draft.headerMessageId, { actionKey });
  }
}

function SendActionFace({ action: { iconUrl } }: { readonly action: SendAction }) {
  return (
    <span className="send-action-face">
      <RetinaImg name="icon-composer-send.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      <span className="text">
        {localized('Send')}
        {iconUrl && '\u00a0+\u00a0'}
      </span>
      {iconUrl && <RetinaImg url={iconUrl} mode={RetinaImg.Mode.ContentIsMask} />}
    </span>
  );
}

function actionsFor({ draft }: SendActionButtonProps): SendActionButtonState {
  return { sendActions: SendActionsStore.orderedSendActionsForDraft(draft) };
}

function keysOf({ sendActions }: SendActionButtonState): string {
  return sendActions.map(({ configKey }) => configKey).join(' ');
}
