/*
 * Gathers the ways to send a draft and puts them in order for the draft at hand. The list is built
 * once on creation and again whenever the composer extensions change; a package's action has to
 * pass a check before it gets a key made from its title. The preferred key is read from the
 * settings each time an order is asked for, so a change there needs no more than a trigger.
 */
import type { SendAction } from '../../extensions/composer-extension';
import { QuenbyStore } from '../../global/quenby-store';
import * as ExtensionRegistry from '../../registries/extension-registry';
import { Actions } from '../actions';
import type { Message } from '../models/message';
import { SendDraftTask } from '../tasks/send-draft-task';

/** A way to send that can be chosen by its key: in the settings, and when a delayed message leaves. */
export interface KeyedSendAction extends SendAction {
  readonly configKey: string;
}

const DefaultSendActionKey = 'send';
const PREFERRED = 'core.sending.defaultSendType';

const DefaultSendAction: KeyedSendAction = {
  title: 'Send',
  configKey: DefaultSendActionKey,
  isAvailableForDraft: () => true,
  async performSendAction({ draft }) {
    Actions.queueTask(SendDraftTask.forSending(draft));
  },
};

/** The ways in which a draft can be sent: plainly, and those that packages add. */
class SendActionsStoreClass extends QuenbyStore {
  readonly DefaultSendActionKey = DefaultSendActionKey;
  readonly DefaultSendAction = DefaultSendAction;
  private actions = this.collectSendActions();

  constructor() {
    super();
    AppEnv.config.onDidChange(PREFERRED, () => this.trigger());
    this.listenTo(ExtensionRegistry.Composer, () => {
      this.actions = this.collectSendActions();
      this.trigger();
    });
  }

  getSendActions(): readonly KeyedSendAction[] {
    return this.actions;
  }

  sendActionForKey(configKey: string): KeyedSendAction | undefined {
    // The plain action is first in the list, so a package's action titled "Send", which gets the
    // same key, can't take its place here.
    return this.actions.find(action => action.configKey === configKey);
  }

  /** The one that the person prefers comes first. */
  orderedSendActionsForDraft(draft: Message): readonly KeyedSendAction[] {
    const isAvailable = (action: SendAction) => action.isAvailableForDraft?.({ draft }) ?? true;
    const key = AppEnv.config.get(PREFERRED);
    // The key may belong to a package that is no longer there, and then plain sending comes first.
    const wanted = this.sendActionForKey(key) ?? DefaultSendAction;
    const preferred = isAvailable(wanted) ? wanted : DefaultSendAction;
    return [
      preferred,
      ...this.actions.filter(action => action !== preferred && isAvailable(action)),
    ];
  }

  collectSendActions(): readonly KeyedSendAction[] {
    // The check has to come before the key, since withKey calls string methods on the title.
    const added = ExtensionRegistry.Composer.extensions().flatMap(extension =>
      (extension.sendActions?.() ?? [])
        .filter(action => isSound(action, extension.name))
        .map(withKey),
    );
    return [DefaultSendAction, ...added];
  }
}

/**
 * Creating the store may already call isSound and withKey below, which works because function
 * declarations are hoisted.
 */
export const SendActionsStore = new SendActionsStoreClass();

/** A package's fault costs only the action in question. */
function isSound({ title, performSendAction }: SendAction, extensionName: string): boolean {
  const problem =
    typeof title !== 'string'
      ? 'a string "title"'
      : typeof performSendAction !== 'function'
        ? 'an "performSendAction" function that will be called when the action is selected'
        : null;
  if (problem === null) return true;
  const rule = `${extensionName}.sendActions must return objects containing ${problem}`;
  AppEnv.reportError(new Error(rule));
  return false;
}

/** "Send and Archive" is chosen by "send-and-archive". */
function withKey(action: SendAction): KeyedSendAction {
  const configKey = action.title
    .toLowerCase()
    .trim()
    .replace(/[ _-]+/g, '-');
  // The key is written onto the package's own object, which remains the one that is compared and
  // performed. Trimming before the replacement keeps hyphens off the ends: " Send  Later " becomes
  // "send-later".
  return Object.assign(action, { configKey });
}
