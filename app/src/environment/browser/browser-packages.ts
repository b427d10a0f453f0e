import { Package } from '../../package';
import { builtInFolders } from '../../packages/loadable-folders';

/** The features of the browser build. They all come with it, and so do their styles. */
export class BrowserPackages {
  private readonly available: ReadonlyMap<string, Package>;
  private readonly active = new Set<string>();

  constructor(readonly resourcePath: string) {
    const packages = builtInFolders(resourcePath).map(
      folder => new Package({ ...folder, styles: [], menus: {}, keymaps: {} }),
    );
    this.available = new Map(packages.map(one => [one.name, one]));
  }

  /** In the order of the build's list. What one of them cannot do, the others still can. */
  activateAll(): void {
    for (const one of this.available.values()) {
      try {
        one.activate();
        this.active.add(one.name);
      } catch (error) {
        console.error(`[quenby] package "${one.name}" did not activate:`, error);
      }
    }
  }

  isPackageActive(name: string): boolean {
    return this.active.has(name);
  }

  getPackageNamed(name: string): Package | undefined {
    return this.available.get(name);
  }

  getAvailablePackages(): Package[] {
    return [...this.available.values()];
  }

  getActivePackages(): Package[] {
    return this.getAvailablePackages().filter(({ name }) => this.active.has(name));
  }
}
