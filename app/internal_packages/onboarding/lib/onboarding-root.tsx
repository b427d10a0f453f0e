import { useEffect, type ComponentType } from 'react';
import { useLeavingItems, useStores } from 'quenby-component-kit';
import type { PageId } from './first-page';
import { AccountBasicSettingsForm } from './forms/account-basic-settings-form';
import { AccountIMAPSettingsForm } from './forms/account-imap-settings-form';
import { CreatePageForForm, type PageProps } from './forms/create-page-for-form';
import { PageKestovaMailboxes } from './kestova/page-kestova-mailboxes';
import { PageKestovaSignIn } from './kestova/page-kestova-sign-in';
import { OnboardingStore } from './onboarding-store';
import { PageTopBar } from './page-top-bar';
import { AccountOnboardingSuccess } from './pages/account-onboarding-success';
import { InitialPreferencesPage } from './pages/initial-preferences-page';
import { WelcomePage } from './pages/welcome-page';

const PAGES: Readonly<Record<PageId, ComponentType<PageProps>>> = {
  welcome: WelcomePage,
  'kestova-sign-in': PageKestovaSignIn,
  'kestova-mailboxes': PageKestovaMailboxes,
  'account-settings': CreatePageForForm(AccountBasicSettingsForm),
  'account-settings-imap': CreatePageForForm(AccountIMAPSettingsForm),
  'account-onboarding-success': AccountOnboardingSuccess,
  'initial-preferences': InitialPreferencesPage,
};

/** Those that come when the account works already. */
const PAGES_WITHOUT_BACK: readonly PageId[] = ['account-onboarding-success', 'initial-preferences'];

/** As long as the style sheet lets a page fade. */
const FADE_MS = 150;

/** The whole setup window. */
export function OnboardingRoot() {
  const { page, pageDepth, account } = useStores([OnboardingStore], () => ({
    page: OnboardingStore.page(),
    pageDepth: OnboardingStore.pageDepth(),
    account: OnboardingStore.account(),
  }));
  const pages = useLeavingItems([{ key: page }], FADE_MS);
  useEffect(() => {
    AppEnv.displayWindow();
  }, []);
  return (
    <main className="onboarding">
      <PageTopBar pageDepth={pageDepth} allowMoveBack={!PAGES_WITHOUT_BACK.includes(page)} />
      {pages.map(({ key, isLeaving }) => {
        const Page = PAGES[key as PageId];
        if (!Page) throw new Error(`Cannot find component for page: ${key}`);
        return (
          <div
            key={key}
            className={isLeaving ? 'page-frame leaving' : 'page-frame'}
            inert={isLeaving}
          >
            <Page account={account} />
          </div>
        );
      })}
    </main>
  );
}

OnboardingRoot.displayName = 'OnboardingRoot';
OnboardingRoot.containerRequired = false;
