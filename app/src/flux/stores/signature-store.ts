import { WEB_SITE } from '../../config/service-addresses';
import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';
import { Actions } from '../actions';
import { AccountStore } from './account-store';
import { withoutDeadAddresses } from './dead-addresses';

/** What a template makes a signature of. Without a template the person has written HTML themselves. */
export type SignatureData = Readonly<
  Partial<
    Record<
      | 'templateName'
      | 'photoURL'
      | 'name'
      | 'title'
      | 'phone'
      | 'email'
      | 'fax'
      | 'address'
      | 'websiteURL'
      | 'facebookURL'
      | 'linkedinURL'
      | 'mediumURL'
      | 'githubURL'
      | 'youtubeURL'
      | 'twitterHandle'
      | 'instagramURL'
      | 'tintColor',
      string
    >
  >
>;

export interface Signature {
  readonly id: string;
  readonly title: string;
  /** The HTML that drafts get. */
  readonly body: string;
  readonly data: SignatureData;
}

type Signatures = Readonly<Record<string, Signature>>;
/** By address; null where the person wants none. */
type DefaultSignatures = Readonly<Record<string, string | null>>;

const SIGNATURES = 'signatures';
const DEFAULTS = 'defaultSignatures';

const FIRST_ID = 'initial';

/**
 * The person's signatures, and which one each of their addresses signs with. Both live in the
 * settings; the window in which something is changed saves all of it, and the others read it again.
 */
class SignatureStoreClass extends QuenbyStore {
  private signatures: Signatures = {};
  private defaults: DefaultSignatures = {};
  private selectedSignatureId: string | undefined;
  private isListening = false;

  constructor() {
    super();
    this.activate();
  }

  activate(): void {
    this.defaults = AppEnv.config.get(DEFAULTS) ?? {};
    if (isFirstRun()) this.beginWithFirstSignature();
    else this.signatures = withData(AppEnv.config.get(SIGNATURES));
    this.selectedSignatureId = Object.keys(this.signatures)[0];
    if (!this.isListening) this.startListening();
  }

  deactivate(): never {
    throw new Error("Unimplemented - core stores shouldn't be deactivated.");
  }

  /** By id, in the order in which they were added. */
  getSignatures(): Signatures {
    return this.signatures;
  }

  selectedSignature(): Signature | undefined {
    return signatureIn(this.signatures, this.selectedSignatureId);
  }

  getDefaults(): DefaultSignatures {
    return this.defaults;
  }

  /** @param email as the account or the alias spells it */
  signatureForEmail(email: string): Signature | undefined {
    const id = Object.hasOwn(this.defaults, email) ? this.defaults[email] : null;
    return signatureIn(this.signatures, id);
  }

  private startListening(): void {
    this.isListening = true;
    this.listenTo(Actions.upsertSignature, (signature, id) =>
      this.saveSignatures({ ...this.signatures, [id]: signature }),
    );
    this.listenTo(Actions.removeSignature, ({ id }) => {
      const { [id]: _removed, ...others } = this.signatures;
      this.selectedSignatureId = Object.keys(others)[0];
      this.saveSignatures(others);
    });
    this.listenTo(Actions.selectSignature, id => {
      this.selectedSignatureId = id;
      this.trigger();
    });
    this.listenTo(Actions.toggleAccount, this.toggleAccount);
    this.listenTo(AccountStore, () => {
      if (!isFirstRun()) return;
      this.beginWithFirstSignature();
      this.trigger();
    });
    AppEnv.config.onDidChange(SIGNATURES, ({ newValue }) => {
      this.signatures = withData(newValue ?? {});
      this.trigger();
    });
    AppEnv.config.onDidChange(DEFAULTS, ({ newValue }) => {
      this.defaults = newValue ?? {};
      this.trigger();
    });
  }

  /** Nothing is saved before the person changes something. Who wants no signature keeps none. */
  private beginWithFirstSignature(): void {
    const addresses = AccountStore.accounts().map(({ emailAddress }) => emailAddress);
    const first = Object.fromEntries(addresses.map(address => [address, FIRST_ID]));
    this.signatures = { [FIRST_ID]: firstSignature() };
    this.defaults = { ...first, ...this.defaults };
  }

  private toggleAccount(email: string): void {
    const selected = this.selectedSignatureId ?? null;
    const isDefault = this.defaults[email] === selected;
    this.defaults = { ...this.defaults, [email]: isDefault ? null : selected };
    this.trigger();
    AppEnv.config.set(DEFAULTS, this.defaults);
  }

  private saveSignatures(signatures: Signatures): void {
    // From now on nobody gets the first signature unasked: whose it is would be forgotten.
    if (isFirstRun()) AppEnv.config.set(DEFAULTS, this.defaults);
    this.signatures = signatures;
    this.trigger();
    AppEnv.config.set(SIGNATURES, signatures);
  }
}

export const SignatureStore = new SignatureStoreClass();

/** Whoever has deleted all signatures has none, but has begun. */
function isFirstRun(): boolean {
  return (AppEnv.config.get(SIGNATURES) ?? null) === null;
}

function signatureIn(signatures: Signatures, id: string | null | undefined): Signature | undefined {
  return typeof id === 'string' && Object.hasOwn(signatures, id) ? signatures[id] : undefined;
}

function withData(stored: Signatures): Signatures {
  const entries = Object.entries(stored).map(([id, signature]) => [
    id,
    {
      ...signature,
      body: withoutDeadAddresses(signature.body ?? ''),
      data: signature.data ?? { title: '', templateName: '' },
    },
  ]);
  return Object.fromEntries(entries);
}

function firstSignature(): Signature {
  const sentence = localized('Sent from Quenby, the best free email app for work');
  const linked = WEB_SITE
    ? sentence.replace('Quenby', `<a href="${WEB_SITE}">Quenby</a>`)
    : sentence;
  return {
    id: FIRST_ID,
    title: localized('Default'),
    body: `<div><div>${linked}</div></div>`,
    data: { title: sentence, templateName: 'SignatureB' },
  };
}
