import type { EventEmitter } from 'node:events';
import { notAvailableYet } from '../../platform/missing-operations';
import { AutoupdateImplBase } from './autoupdate-impl-base';
import { WindowsUpdater } from './windows-updater';

/** What a native framework for Windows offers around the installer's update program. */
export interface FrameworkUpdater extends EventEmitter {
  setFeedURL(feed: { readonly url: string }): void;
  checkForUpdates(): void;
  quitAndInstall(): void;
}

/** Leaves the work to the updater of the framework, where the installer has put the program. */
export class AutoupdateImplWin32 extends AutoupdateImplBase {
  private updater: FrameworkUpdater | null = null;

  constructor(
    private readonly findUpdater: () => FrameworkUpdater = () =>
      notAvailableYet('FrameworkUpdater'),
  ) {
    super();
  }

  override supportsUpdates(): boolean {
    return WindowsUpdater.existsSync();
  }

  override setFeedURL(feedURL: string): void {
    super.setFeedURL(feedURL);
    if (!this.supportsUpdates()) return;
    this.updater ??= this.connected(this.findUpdater());
    this.updater.setFeedURL({ url: feedURL });
  }

  override checkForUpdates(): void {
    if (!this.updater) return super.checkForUpdates();
    try {
      this.updater.checkForUpdates();
    } catch (error) {
      this.emitError(error as Error);
    }
  }

  override quitAndInstall(): boolean {
    this.updater?.quitAndInstall();
    return this.updater !== null;
  }

  private connected(updater: FrameworkUpdater): FrameworkUpdater {
    const passedOn = ['checking-for-update', 'update-not-available', 'update-available'] as const;
    for (const name of passedOn) updater.on(name, () => this.emit(name));
    updater.on('error', error => this.emitError(error));
    updater.on('update-downloaded', (event, releaseNotes, releaseName) =>
      this.emit('update-downloaded', event, releaseNotes, releaseName),
    );
    return updater;
  }
}
