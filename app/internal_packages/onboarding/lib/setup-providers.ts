import { HAS_HOSTED_SERVICE, localized } from 'quenby-exports';

/** How the pages speak of those who keep the person's mail. */
export interface SetupProvider {
  readonly provider: string;
  readonly displayName: string;
  readonly displayNameShort: string;
  readonly title: string;
  readonly note: string;
  readonly headerIcon: string;
  readonly color: string;
}

/** Made anew each time, since a text is only known in the person's language once that is loaded. */
export function setupProviders(): readonly [kestova: SetupProvider, other: SetupProvider] {
  return [
    {
      provider: 'imap',
      displayName: 'Kestova',
      displayNameShort: 'Kestova',
      title: localized('Add your mailbox'),
      note: localized(
        'Use your full email address and its password. The server settings are filled in for you.',
      ),
      headerIcon: 'setup-icon-provider-imap.png',
      color: '#1f7a5c',
    },
    {
      provider: 'other-imap',
      displayName: localized('Another mail provider'),
      displayNameShort: localized('another provider'),
      title: HAS_HOSTED_SERVICE
        ? localized('Connect another mail provider')
        : localized('Add your mailbox'),
      note: localized(
        'Use your email address and its password. For Gmail, Yahoo or iCloud, use an app password from that provider.',
      ),
      headerIcon: 'setup-icon-provider-imap.png',
      color: '#5a6470',
    },
  ];
}

let isOther = false;

/** Whether the mailbox is somebody else's, not one of the hosted service. */
export function isOtherProvider(): boolean {
  return isOther;
}

export function setOtherProvider(on: boolean): void {
  isOther = on;
}

/** The one whose mailbox this window adds. */
export function providerConfigFor(): SetupProvider {
  const [kestova, other] = setupProviders();
  return isOther ? other : kestova;
}
