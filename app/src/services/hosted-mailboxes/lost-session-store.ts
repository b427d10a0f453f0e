import { IdentityStore } from '../../flux/stores/identity-store';
import { QuenbyStore } from '../../global/quenby-store';

/** Knows when the hosted service has signed out this computer, until the person signs in again. */
class LostSession extends QuenbyStore {
  private refusedToken: string | undefined;

  isLost(): boolean {
    return this.refusedToken !== undefined && IdentityStore.identity()?.token === this.refusedToken;
  }

  /** The service has answered whoever asked with that token. */
  noteAnswer(token: string | null | undefined, isRefused: boolean): void {
    const refusedToken = (isRefused && token) || undefined;
    if (refusedToken === this.refusedToken) return;
    this.refusedToken = refusedToken;
    this.trigger();
  }
}

export const LostSessionStore = new LostSession();
