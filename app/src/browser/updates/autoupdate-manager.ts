import { EventEmitter } from 'node:events';
import { UPDATE_HOSTS } from '../../config/service-addresses';
import type { Config } from '../../config/config';
import { isLinux, isWindows } from '../../platform/current-platform';
import type { ReleaseDetails } from '../../platform/app-bridge';
import { AutoupdateImplBase } from './autoupdate-impl-base';
import { AutoupdateImplLinux, type RunningProgram } from './autoupdate-impl-linux';
import { AutoupdateImplWin32 } from './autoupdate-impl-win32';

export type UpdateState =
  /** This copy cannot update itself. */
  | 'unsupported'
  | 'idle'
  | 'checking'
  | 'downloading'
  /** A release is ready to be installed, or has to be downloaded by hand. */
  | 'update-available'
  | 'no-update-available'
  | 'error';

const FIRST_CHECK_DELAY_MS = 30_000;
const CHECK_INTERVAL_MS = 30 * 60 * 1000;

interface AutoUpdateManagerOptions extends RunningProgram {
  readonly config: Pick<Config, 'get'>;
  /** A release is ready. */
  announce(release: ReleaseDetails): void;
}

/** Looks for newer releases now and then, and knows how far that has come. */
export class AutoUpdateManager extends EventEmitter<{ 'state-changed': [state: UpdateState] }> {
  private state: UpdateState = 'unsupported';
  private release: ReleaseDetails = {};
  private readonly updater: AutoupdateImplBase;

  constructor(private readonly options: AutoUpdateManagerOptions) {
    super();
    this.updater = updaterFor(options);
    this.updater.setFeedURL(feedURL(options.config));
    setTimeout(() => this.setUp(), 0);
  }

  getState(): UpdateState {
    return this.state;
  }

  /** The last release that was ready. */
  getReleaseDetails(): ReleaseDetails {
    return this.release;
  }

  check({ hidePopups = false } = {}): void {
    if (!this.updater.supportsUpdates()) return this.setState('unsupported');
    if (!hidePopups) this.setState('checking');
    this.updater.checkForUpdates();
  }

  /** Whether the program is about to quit, to come back as the new release. */
  install(): boolean {
    if (this.updater.supportsUpdates()) return this.updater.quitAndInstall();
    this.setState('unsupported');
    return false;
  }

  private setUp() {
    if (!this.updater.supportsUpdates()) return;
    this.updater
      .on('error', error => {
        console.error('Autoupdate: error', error.message);
        this.setStateOfLook('error');
      })
      .on('checking-for-update', () => this.setStateOfLook('checking'))
      .on('update-not-available', () => this.setState('no-update-available'))
      .on('update-available', () => this.setState('downloading'))
      .on('update-downloaded', (_event, releaseNotes, releaseVersion) => {
        this.release = { releaseVersion, releaseNotes };
        this.setState('update-available');
        if (releaseVersion) this.options.announce(this.release);
      });
    this.setState('idle');
    const check = () => this.check({ hidePopups: true });
    setTimeout(check, FIRST_CHECK_DELAY_MS);
    setInterval(check, CHECK_INTERVAL_MS);
  }

  /** Looking for the next release takes nothing from the one that is ready, least of all without a connection. */
  private setStateOfLook(state: 'checking' | 'error') {
    this.setState(this.updater.hasRelease() ? 'update-available' : state);
  }

  private setState(state: UpdateState) {
    if (state === this.state) return;
    this.state = state;
    this.emit('state-changed', state);
  }
}

function updaterFor(program: RunningProgram): AutoupdateImplBase {
  if (isWindows()) return new AutoupdateImplWin32(program.host);
  return isLinux() ? new AutoupdateImplLinux(program) : new AutoupdateImplBase();
}

function feedURL(config: Pick<Config, 'get'>): string {
  const chosen = process.env.QUENBY_UPDATE_FEED?.replace(/\/$/, '');
  const usual = config.get('env') === 'staging' ? UPDATE_HOSTS.staging : UPDATE_HOSTS.production;
  return `${chosen || usual}/${isWindows() ? 'win-x64' : 'linux/latest.json'}`;
}
