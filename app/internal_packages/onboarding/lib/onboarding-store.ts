import {
  Account,
  AccountStore,
  HAS_HOSTED_SERVICE,
  IdentityStore,
  KeyManager,
  Platform,
  localized,
  type Identity,
} from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { firstPage, type PageId } from './first-page';
import type { ShownFailure } from './forms/connect-failure';
import { OnboardingActions } from './onboarding-actions';
import { setOtherProvider } from './setup-providers';

/** Long enough to read that the account works. */
const SHOW_SUCCESS_MS = 2100;

/** Which page the setup window shows, and the account as far as the person has come with it. */
class SetupFlow extends QuenbyStore {
  private pages!: readonly PageId[];
  private accountUnderEdit!: Account;
  private obstacle: string | null = null;
  private failure: ShownFailure | undefined;

  constructor() {
    super();
    this.begin(IdentityStore.identity());
    this.listenTo(OnboardingActions.moveToPreviousPage, this.moveToPreviousPage);
    this.listenTo(OnboardingActions.moveToPage, this.moveToPage);
    this.listenTo(OnboardingActions.setAccount, this.setAccount);
    this.listenTo(OnboardingActions.chooseAccountProvider, this.chooseAccountProvider);
    this.listenTo(OnboardingActions.finishAndAddAccount, this.finishAndAddAccount);
  }

  /** Finds out what the first page must know. */
  async prepare(): Promise<void> {
    const identity = await IdentityStore.fetchIdentity();
    if (identity) this.begin(identity);
    if (AppEnv.getWindowProps().existingAccountJSON) {
      // Passwords do not travel with the window's properties, which may end up in a log.
      this.accountUnderEdit = await KeyManager.insertAccountSecrets(this.accountUnderEdit);
    }
    await this.findPasswordObstacle();
  }

  page(): PageId {
    return this.pages.at(-1)!;
  }

  pageDepth(): number {
    return this.pages.length;
  }

  account(): Account {
    return this.accountUnderEdit;
  }

  /** What has led to this page, where something went wrong before it. */
  formerFailure(): ShownFailure | undefined {
    return this.failure;
  }

  /** Why this computer cannot keep a password now, as far as is known. */
  passwordObstacle(): string | null {
    return this.obstacle;
  }

  async findPasswordObstacle(): Promise<string | null> {
    this.obstacle = await KeyManager.obstacle();
    this.trigger();
    return this.obstacle;
  }

  private begin(identity: Identity | null) {
    const { existingAccountJSON, addingAccount } = AppEnv.getWindowProps();
    this.accountUnderEdit = existingAccountJSON
      ? new Account(existingAccountJSON)
      : new Account({
          name: `${identity?.firstName ?? ''} ${identity?.lastName ?? ''}`.trim(),
          emailAddress: identity?.emailAddress ?? '',
          provider: 'imap',
          settings: {},
        });
    this.pages = firstPage({
      existingAccount: existingAccountJSON && this.accountUnderEdit,
      addingAccount,
      hasService: HAS_HOSTED_SERVICE,
      hasIdentity: Boolean(identity),
      hasAccounts: AccountStore.accounts().length > 0,
    });
    const isReconnecting = existingAccountJSON && this.pages[0] === 'account-settings';
    setOtherProvider(isReconnecting || !HAS_HOSTED_SERVICE);
  }

  private moveToPreviousPage() {
    if (this.pages.length === 1) return;
    this.pages = this.pages.slice(0, -1);
    this.failure = undefined;
    this.trigger();
  }

  private moveToPage(page: PageId, failure?: ShownFailure) {
    this.pages = [...this.pages, page];
    this.failure = failure;
    this.trigger();
  }

  private setAccount(account: Account) {
    if (!(account instanceof Account)) {
      throw new Error('OnboardingActions.setAccount expects an Account instance.');
    }
    this.accountUnderEdit = account;
    this.trigger();
  }

  private chooseAccountProvider(choice: string) {
    const isOther = choice === 'other-imap';
    setOtherProvider(isOther);
    const { name, emailAddress } = this.accountUnderEdit;
    const provider = isOther ? 'imap' : choice;
    this.accountUnderEdit = new Account({ name, emailAddress, provider, settings: {} });
    this.moveToPage('account-settings');
  }

  private async finishAndAddAccount(account: Account) {
    const isFirst = AccountStore.accounts().length === 0;
    try {
      await AccountStore.addAccount(account);
    } catch (error) {
      AppEnv.reportError(error);
      void AppEnv.showErrorDialog({
        title: localized('Unable to Add Account'),
        message: localized(
          'Sorry, something went wrong when this account was added to Quenby. If you do not see the account, try linking it again. %@',
          String(error),
        ),
      });
      AppEnv.displayWindow();
      this.moveToPreviousPage();
      return;
    }
    AppEnv.displayWindow();
    if (isFirst) this.moveToPage('initial-preferences');
    else setTimeout(() => Platform.ipcBridge.send('account-setup-successful'), SHOW_SUCCESS_MS);
  }
}

export const OnboardingStore = new SetupFlow();
