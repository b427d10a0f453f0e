import { readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { DesktopHost } from '../../../host/contract';
import type { UserPackage } from '../platform/app-boot';
import { namesIn } from './folder-names';
import { packageScript } from './package-script';

const SCRIPTS = '/package-scripts/';

export interface UserPackagesOptions {
  readonly configDirPath: string;
  readonly devMode: boolean;
  readonly safeMode: boolean;
}

/** The packages that the person has added. Looked up anew for each page, since they come and go. */
export class UserPackages {
  constructor(private readonly options: UserPackagesOptions) {}

  all(): UserPackage[] {
    return this.directories().flatMap(directory => {
      const manifestText = textOf(join(directory, 'package.json'));
      if (!manifestText) return [];
      return {
        directory,
        manifestText,
        script: SCRIPTS + this.scriptPath(directory).split('/').map(encodeURIComponent).join('/'),
        keymaps: jsonFiles(join(directory, 'keymaps')),
        menus: jsonFiles(join(directory, 'menus')),
        styles: namesIn(join(directory, 'styles')),
      };
    });
  }

  /** Offers the code of each as one script, to our own pages only. */
  serve(host: Pick<DesktopHost, 'serve'>): void {
    host.serve(
      SCRIPTS,
      async path => {
        const body = await this.scriptAt(SCRIPTS + path);
        return body === null ? null : { contentType: 'text/javascript; charset=utf-8', body };
      },
      'pages',
    );
  }

  /** The text of a script by its address without escapes. */
  async scriptAt(address: string): Promise<string | null> {
    const directory = this.directories().find(each => SCRIPTS + this.scriptPath(each) === address);
    return directory ? packageScript(directory, this.options) : null;
  }

  private scriptPath(directory: string): string {
    return `${relative(this.options.configDirPath, directory)}.js`;
  }

  /** In the order in which later ones take the place of earlier ones. */
  private directories(): string[] {
    const { configDirPath, devMode, safeMode } = this.options;
    if (safeMode) return [];
    return ['packages', ...(devMode ? ['dev/packages'] : [])]
      .map(place => join(configDirPath, place))
      .flatMap(parent => namesIn(parent).map(name => join(parent, name)));
  }
}

function textOf(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
}

function jsonFiles(folder: string): Record<string, string> {
  const names = namesIn(folder).filter(name => name.endsWith('.json'));
  return Object.fromEntries(names.map(name => [name, textOf(join(folder, name)) ?? '']));
}
