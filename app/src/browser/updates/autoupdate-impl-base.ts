import { EventEmitter } from 'node:events';

export type UpdaterEvents = {
  error: [error: Error];
  'checking-for-update': [];
  'update-not-available': [];
  /** A newer release is on its way to this computer. */
  'update-available': [];
  'update-downloaded': [event: object, releaseNotes: string | null, releaseVersion: string];
};

/** How a system gets a newer release and puts it in place. This one never does. */
export class AutoupdateImplBase extends EventEmitter<UpdaterEvents> {
  protected feedURL: string | null = null;

  supportsUpdates(): boolean {
    return false;
  }

  setFeedURL(feedURL: string): void {
    this.feedURL = feedURL;
  }

  checkForUpdates(): void {
    this.emit('update-not-available');
  }

  /** Whether a newer release waits for the person, whatever the last look has brought. */
  hasRelease(): boolean {
    return false;
  }

  /** Whether the program is about to quit, to come back as the new release. */
  quitAndInstall(): boolean {
    return false;
  }

  /** Without a listener, an event of this name would end the program. */
  protected emitError(error: Error): void {
    if (this.listenerCount('error') > 0) this.emit('error', error);
    else console.error('Autoupdater error (unhandled):', error.message);
  }
}
