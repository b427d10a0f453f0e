import { QuenbyStore } from '../../global/quenby-store';

/** For good, in all windows. */
const SEEN = 'core.tutorial.seen';

/** Of all tips that a window has, it shows one at a time. Their keys are the names of the controls. */
class TipsStoreClass extends QuenbyStore {
  /** In the order in which their controls have come. One control may be there twice. */
  private mounted: readonly string[] = [];

  mountedTip(key: string): void {
    this.mounted = [...this.mounted, key];
    this.trigger();
  }

  unmountedTip(key: string): void {
    this.mounted = this.mounted.toSpliced(this.mounted.indexOf(key), 1);
    this.trigger();
  }

  seenTip(key: string): void {
    AppEnv.config.pushAtKeyPath(SEEN, key);
    this.trigger();
  }

  isTipVisible(key: string): boolean {
    return this.mounted.find(mounted => !this.hasSeenTip(mounted)) === key;
  }

  hasSeenTip(key: string): boolean {
    return Boolean(AppEnv.config.get(SEEN)?.includes(key));
  }
}

export const TipsStore = new TipsStoreClass();
