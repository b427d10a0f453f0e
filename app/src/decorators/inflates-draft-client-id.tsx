import { Component, createRef, type ComponentType } from 'react';
import { Spinner } from '../components/spinner';
import { Actions } from '../flux/actions';
import { waitFor } from '../flux/models/utils/wait-for';
import type { DraftEditingSession, EditedDraft } from '../flux/stores/draft-editing-session';
import { DraftStore } from '../flux/stores/draft-store';
import { isOpenInOtherWindow } from '../flux/stores/drafts/composer-windows';
import { localized } from '../intl';
import { isDraftPoppedOut } from '../services/popped-out-drafts';
import * as TypedAhead from '../services/typed-ahead/typed-ahead';

interface DraftState {
  readonly session: DraftEditingSession | null;
  readonly draft: EditedDraft | null;
  readonly _lastHeaderMessageId: string | undefined;
}

interface InflatedProps {
  readonly headerMessageId?: string;
  /** Called when there is something to write in. */
  readonly onDraftReady?: () => void;
  readonly [forComponent: string]: any;
}

/**
 * Gives a component the draft with this Message-ID, and each later state of it. What the person has
 * written is saved when the component goes; a draft that they never touched goes with it.
 */
export function InflatesDraftClientId(ComposedComponent: ComponentType<any>) {
  return class extends Component<InflatedProps, DraftState> {
    static readonly displayName = ComposedComponent.displayName;
    static readonly containerRequired = false;
    static readonly defaultProps = { onDraftReady: () => {} };

    override state: DraftState = {
      session: null,
      draft: null,
      _lastHeaderMessageId: this.props.headerMessageId,
    };
    private readonly composed = createRef<{ focus(): void }>();
    private stopListening: (() => void) | undefined;
    private isMounted = false;

    static getDerivedStateFromProps({ headerMessageId }: InflatedProps, state: DraftState) {
      if (headerMessageId === state._lastHeaderMessageId) return null;
      return { session: null, draft: null, _lastHeaderMessageId: headerMessageId };
    }

    override componentDidMount() {
      this.isMounted = true;
      void this.prepare();
    }

    override componentDidUpdate({ headerMessageId }: InflatedProps, { session }: DraftState) {
      if (headerMessageId === this.props.headerMessageId) return;
      this.leave(session);
      void this.prepare();
    }

    override componentWillUnmount() {
      this.isMounted = false;
      const { session } = this.state;
      this.leave(session);
      // The state may lack what was typed in the last moment.
      const draft = session?.draft();
      if (!draft?.pristine || session!.isDestroyed) return;
      const { headerMessageId } = draft;
      const isNeeded =
        isDraftPoppedOut(headerMessageId) ||
        isOpenInOtherWindow(headerMessageId) ||
        TypedAhead.placeOf(headerMessageId) !== null ||
        DraftStore.isSendingDraft(headerMessageId);
      if (!isNeeded) void deleteIfUntouched(session!);
    }

    async focus(): Promise<void> {
      await waitFor(() => this.composed.current !== null).catch(() => {});
      this.composed.current?.focus();
    }

    override render() {
      const { draft, session } = this.state;
      if (!draft) return session || !this.props.headerMessageId ? <span /> : <DraftOnItsWay />;
      return (
        <ComposedComponent
          key={draft.headerMessageId}
          ref={this.composed}
          {...this.props}
          {...this.state}
        />
      );
    }

    private async prepare() {
      const { headerMessageId } = this.props;
      if (!headerMessageId) return;
      const session = await DraftStore.sessionForClientId(headerMessageId);
      const isWanted = () => this.isMounted && this.props.headerMessageId === headerMessageId;
      if (!isWanted()) return;
      this.stopListening = session.listen(() => {
        if (isWanted()) this.setState({ draft: session.draft() });
      });
      // A busy window may take its time to show it.
      this.setState({ session, draft: session.draft() }, () => this.props.onDraftReady!());
    }

    /** Nobody waits for it, and the window asks again before it closes. */
    private leave(session: DraftEditingSession | null) {
      this.stopListening?.();
      this.stopListening = undefined;
      session?.changes.commit().catch(error => AppEnv.reportError(error));
    }
  };
}

/** An address that is being typed is no part of the draft yet, and is worth as much as any other word. */
async function deleteIfUntouched(session: DraftEditingSession): Promise<void> {
  await session.finishInput?.();
  const draft = session.draft()!;
  if (session.isDestroyed) return;
  if (draft.pristine) Actions.destroyDraft(draft);
  else session.changes.commit().catch(error => AppEnv.reportError(error));
}

/** Its text may have to be fetched from the mail server first. */
function DraftOnItsWay() {
  return (
    <div className="draft-on-its-way" role="status">
      <Spinner visible />
      <span>{localized('Loading...')}</span>
    </div>
  );
}
