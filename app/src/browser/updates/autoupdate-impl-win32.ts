import type { DesktopHost } from '../../../../host/contract';
import { AutoupdateImplBase } from './autoupdate-impl-base';
import { WindowsUpdater } from './windows-updater';

interface Release {
  readonly version: string;
  readonly releaseNotes?: string;
}

/** Has the installer's update program put a newer release beside the running one. */
export class AutoupdateImplWin32 extends AutoupdateImplBase {
  private isChecking = false;
  /** The release that takes over when this one ends. */
  private installed: Release | null = null;

  constructor(private readonly host: Pick<DesktopHost, 'quit' | 'once'>) {
    super();
  }

  override supportsUpdates(): boolean {
    return WindowsUpdater.existsSync();
  }

  override checkForUpdates(): void {
    // The update program works for one caller at a time, and refuses the next.
    if (this.isChecking) return;
    this.isChecking = true;
    this.check()
      .catch(error => this.emitError(error))
      .finally(() => (this.isChecking = false));
  }

  override hasRelease(): boolean {
    return this.installed !== null;
  }

  override quitAndInstall(): boolean {
    if (!this.installed) return false;
    WindowsUpdater.restartQuenby(this.host);
    return true;
  }

  private async check(): Promise<void> {
    if (!this.supportsUpdates() || !this.feedURL) return void this.emit('update-not-available');
    this.emit('checking-for-update');
    const release = latestIn(await WindowsUpdater.spawn(['--checkForUpdate', this.feedURL]));
    if (release) {
      this.emit('update-available');
      await WindowsUpdater.spawn(['--update', this.feedURL]);
      this.installed = release;
    }
    // What was installed earlier is no news to the update program, but still waits for the person.
    if (!this.installed) return void this.emit('update-not-available');
    const { releaseNotes = null, version } = this.installed;
    this.emit('update-downloaded', {}, releaseNotes, version);
  }
}

/** The answer is the last line: above it the update program counts how far it has come. */
function latestIn(output: string): Release | undefined {
  const answer = output.trim().split('\n').at(-1)!;
  try {
    const { releasesToApply }: { releasesToApply: readonly Release[] } = JSON.parse(answer);
    return releasesToApply.at(-1);
  } catch (error) {
    throw new Error(`Update.exe did not tell its releases: ${answer}`, { cause: error });
  }
}
