import { HOSTED_SITE } from '../../config/service-addresses';
import { QuenbyStore } from '../../global/quenby-store';
import { KeyManager } from '../../key-manager';
import { appBridge } from '../../platform/app-bridge';
import { isBrowser } from '../../platform/current-platform';
import { tellService } from '../../services/hosted-service/ask-service';
import { signOut } from '../../services/hosted-service/sign-out';
import { Actions } from '../actions';
import { deepClone } from '../models/utils/deep-clone';

/** The name of the token among the secrets. */
const TOKEN_KEY = 'Quenby Account';

/** Nobody who signs out waits longer for a service that does not answer. */
const LONGEST_FAREWELL_MS = 3000;

/** The person at the hosted service, as its sign-in tells. */
export interface Identity {
  readonly id: string;
  readonly emailAddress?: string;
  readonly firstName?: string;
  readonly lastName?: string;
  /** Proves to the service who is asking. */
  token?: string | null;
  readonly [field: string]: unknown;
}

interface SignOnOptions {
  readonly source?: string;
  readonly campaign?: string;
  readonly content?: string;
}

/** Who is signed in to the hosted service, if anybody. The settings keep it without its token. */
class HostedIdentity extends QuenbyStore {
  private current: Identity | null = null;
  private lastLoad = 0;
  private loading: Promise<void> = Promise.resolve();

  constructor() {
    super();
    if (AppEnv.isEmptyWindow()) {
      AppEnv.onWindowPropsReceived(() => void this.load());
      return;
    }
    AppEnv.config.onDidChange('identity', () => void this.load());
    this.loading = this.load();
    this.listenTo(Actions.logoutQuenbyIdentity, this.signOut);
  }

  deactivate(): void {
    this.stopListeningToAll();
  }

  identity(): Identity | null {
    return this.current?.id ? deepClone(this.current) : null;
  }

  identityId(): string | null {
    return this.current?.id ?? null;
  }

  /** For whoever cannot go on without knowing. Nobody asks the service: the settings have the answer. */
  async fetchIdentity(): Promise<Identity | null> {
    await this.loading;
    return this.identity();
  }

  fetchIdentitySoon(): void {}

  async saveIdentity(identity: Identity | null | undefined): Promise<void> {
    if (!identity) {
      this.current = null;
      await KeyManager.deletePassword(TOKEN_KEY);
      AppEnv.config.set('identity', null);
      return;
    }
    const held = this.current?.token;
    const { token: given, ...record } = identity;
    const token = given ?? held;
    if (token && token !== held) {
      await KeyManager.replacePassword(TOKEN_KEY, token);
      // The same person's record stays as it is, and other windows would go on with the old token.
      AppEnv.config.set('identity', null);
    }
    identity.token = token;
    this.current = identity;
    AppEnv.config.set('identity', record);
  }

  /** Has the service forget this computer: whoever finds its token could go on with it. */
  async endSession(): Promise<void> {
    const token = this.current?.token;
    if (!token) return;
    const signal = AbortSignal.timeout(LONGEST_FAREWELL_MS);
    await tellService('/v1/auth/logout', { method: 'POST', signal }, token).catch(error =>
      console.warn('IdentityStore::endSession - the service was not told', error),
    );
  }

  /** The address of a page of the service's web site. */
  async fetchSingleSignOnURL(path: string, _options: SignOnOptions = {}): Promise<string> {
    if (!path.startsWith('/')) {
      throw new Error('fetchSingleSignOnURL: path must start with a leading slash.');
    }
    return `${HOSTED_SITE}${path}`;
  }

  private async load(): Promise<void> {
    const load = ++this.lastLoad;
    const record: Identity | null = AppEnv.config.get('identity');
    const identity = record && {
      ...record,
      token: (await KeyManager.getPassword(TOKEN_KEY)) ?? null,
    };
    // Signing out is faster than the token of whoever was signed in before.
    if (load !== this.lastLoad) return;
    this.current = identity || null;
    this.trigger();
  }

  private async signOut(): Promise<void> {
    if (AppEnv.inSpecMode()) return;
    if (isBrowser()) return signOut();
    await this.endSession();
    await this.saveIdentity(null);
    appBridge.relaunch();
    appBridge.quit();
  }
}

export const IdentityStore = new HostedIdentity();
