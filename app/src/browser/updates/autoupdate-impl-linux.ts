import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, realpathSync, renameSync } from 'node:fs';
import { chmod, open, readdir, rm } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { text } from 'node:stream/consumers';
import type { DesktopHost } from '../../../../host/contract';
import { spawnForUser } from '../../../../host/user-programs';
import { AutoupdateImplBase } from './autoupdate-impl-base';
import { compareVersions } from './compare-versions';
import { openSecurely } from './secure-download';

/** Stands for the release notes when the person has to fetch the release. */
export const MANUAL_DOWNLOAD = 'manual-download';

const MANIFEST = '/linux/latest.json';

interface Release {
  readonly version: string;
  readonly url: string;
  readonly sha256: string;
}

export interface RunningProgram {
  readonly version: string;
  /** Where its files lie. */
  readonly resourcePath: string;
  readonly host: Pick<DesktopHost, 'quit' | 'once' | 'shell'>;
  readonly environment?: NodeJS.ProcessEnv;
}

/** Lets an AppImage, a program in one file, replace itself. */
export class AutoupdateImplLinux extends AutoupdateImplBase {
  private readonly appImage: string | null;
  private isChecking = false;
  /** The release whose file waits beside ours, complete and verified. */
  private pending: Release | null = null;
  private isManual = false;

  constructor(private readonly program: RunningProgram) {
    super();
    this.appImage = ownAppImage(program);
  }

  override supportsUpdates(): boolean {
    return this.appImage !== null;
  }

  override checkForUpdates(): void {
    // The next one would write into the same file.
    if (this.isChecking) return;
    this.isChecking = true;
    this.check()
      .catch(error => this.emitError(error))
      .finally(() => (this.isChecking = false));
  }

  override hasRelease(): boolean {
    return this.pending !== null || this.isManual;
  }

  override quitAndInstall(): boolean {
    const { host } = this.program;
    if (this.isManual) {
      const page = this.feedURL!.replace(MANIFEST, '/');
      host.shell.openExternal(page).catch(error => this.emitError(error));
      return false;
    }
    if (!this.pending) return false;
    const appImage = this.appImage!;
    // If it cannot take our place now, the next look finds out why.
    this.pending = null;
    try {
      renameSync(this.pendingPath, appImage);
    } catch (error) {
      this.emitError(error as Error);
      return false;
    }
    host.once('will-exit', () => startAnew(appImage));
    host.quit();
    return true;
  }

  private async check(): Promise<void> {
    if (!this.appImage || !this.feedURL) return void this.emit('update-not-available');
    this.emit('checking-for-update');
    const release = releaseIn(await text(await openSecurely(this.feedURL)));
    const isNewer = compareVersions(release.version, this.program.version) > 0;
    if (!isNewer || !this.isPending(release)) this.pending = null;
    if (!isNewer) {
      this.isManual = false;
      this.emit('update-not-available');
      return;
    }
    if (!this.pending) {
      this.isManual = !this.canSelfInstall();
      if (this.isManual) {
        this.emit('update-downloaded', {}, MANUAL_DOWNLOAD, release.version);
        return;
      }
      this.emit('update-available');
      await this.download(release);
      this.pending = release;
    }
    this.emit('update-downloaded', {}, null, release.version);
  }

  private isPending({ version, sha256 }: Release): boolean {
    const { pending } = this;
    return (
      pending?.version === version && pending.sha256 === sha256 && existsSync(this.pendingPath)
    );
  }

  private canSelfInstall(): boolean {
    try {
      for (const path of [dirname(this.appImage!), this.appImage!])
        accessSync(path, constants.W_OK);
      return true;
    } catch {
      return false;
    }
  }

  private async download({ url, sha256 }: Release): Promise<void> {
    await this.removeLeftovers();
    try {
      const digest = await store(url, this.pendingPath);
      if (digest !== sha256.toLowerCase()) {
        throw new Error(
          `update rejected: sha256 mismatch (expected ${sha256.toLowerCase()}, got ${digest})`,
        );
      }
    } catch (error) {
      await rm(this.pendingPath, { force: true }).catch(() => {});
      throw error;
    }
    await chmod(this.pendingPath, 0o755).catch(() => {});
  }

  /** A hidden file in the same folder: it takes the program's place in one step. */
  private get pendingPath(): string {
    return `${this.leftoverPrefix}${process.pid}`;
  }

  private get leftoverPrefix(): string {
    const { appImage } = this;
    return join(dirname(appImage!), `.${basename(appImage!)}.update-`);
  }

  /** Of programs that have ended before somebody installed the release. Each is as large as ours. */
  private async removeLeftovers(): Promise<void> {
    const prefix = this.leftoverPrefix;
    const names = await readdir(dirname(prefix)).catch(() => []);
    for (const name of names.filter(each => each.startsWith(basename(prefix)))) {
      const path = join(dirname(prefix), name);
      if (!isRunning(Number(path.slice(prefix.length))))
        await rm(path, { force: true }).catch(() => {});
    }
  }
}

/**
 * Null when we were not started from one. Programs that another AppImage has started inherit its
 * variables, and must not replace it.
 */
function ownAppImage({ resourcePath, environment = process.env }: RunningProgram): string | null {
  const { APPIMAGE, APPDIR, SNAP } = environment;
  if (!APPIMAGE || !APPDIR || SNAP || !existsSync(APPDIR)) return null;
  const way = relative(realpathSync(APPDIR), realpathSync(resourcePath));
  return way.startsWith('..') ? null : APPIMAGE;
}

function releaseIn(manifest: string): Release {
  let release: Partial<Release> | null;
  try {
    release = JSON.parse(manifest);
  } catch (error) {
    throw new Error(`update manifest is not valid JSON: ${(error as Error).message}`);
  }
  const { version, url, sha256 } = release ?? {};
  if (!version || !url || !sha256) {
    throw new Error('update manifest is missing version, url or sha256');
  }
  return { version: String(version), url: String(url), sha256: String(sha256) };
}

/** Gives the digest of what was stored. */
async function store(url: string, path: string): Promise<string> {
  const response = await openSecurely(url);
  const hash = createHash('sha256');
  const file = await open(path, 'w', 0o755);
  try {
    for await (const chunk of response) {
      hash.update(chunk);
      await file.appendFile(chunk);
    }
    // After a power cut the file would otherwise have its name, but not yet its content.
    await file.sync();
  } finally {
    await file.close();
  }
  return hash.digest('hex');
}

/** As the person would: our own file mask would stay with the program from then on. */
function startAnew(appImage: string): void {
  const log = (error: unknown) => console.error('AppImage relaunch failed', error);
  try {
    spawnForUser(appImage, []).on('error', log);
  } catch (error) {
    log(error);
  }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
