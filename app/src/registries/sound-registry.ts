import { NativeNotifications } from '../native-notifications';
import { resolveAssetURL } from '../platform/asset-urls';
import { isBrowser } from '../platform/current-platform';
import { buildStamp } from '../theme-stylesheet';

/**
 * A package's file as `quenby://<package>/assets/<file>`, a file of the program's own sounds, or the
 * parts of a path below its resource folder.
 */
export type SoundSource = string | readonly string[];

/** Sounds by name, so that a package can replace them for everybody who plays them. */
class SoundRegistryClass {
  private readonly sounds = new Map<string, SoundSource>();

  register(name: string, source: SoundSource): void;
  register(sounds: Readonly<Record<string, SoundSource>>): void;
  register(names: string | Readonly<Record<string, SoundSource>>, source?: SoundSource): void {
    if (typeof names === 'string') this.sounds.set(names, source!);
    else for (const [name, each] of Object.entries(names ?? {})) this.sounds.set(name, each);
  }

  unregister(names: string | readonly string[]): void {
    const all = typeof names === 'string' ? [names] : Array.isArray(names) ? names : [];
    for (const name of all) this.sounds.delete(name);
  }

  /** Resolves when the sound has begun, or when there is a reason for silence. */
  async playSound(name: string): Promise<void> {
    if (AppEnv.inSpecMode() || (await NativeNotifications.doNotDisturb())) return;
    const source = this.sounds.get(name);
    if (!source) return;
    const player = new Audio();
    player.src = addressOf(source);
    try {
      await player.play();
    } catch (error) {
      console.debug('[sound] could not play', name, (error as Error).name);
    }
  }
}

export const SoundRegistry = new SoundRegistryClass();

/** Where the page finds the sound. */
function addressOf(source: SoundSource): string {
  if (typeof source !== 'string') return addressOfResource(source);
  if (!source.startsWith('quenby://')) return addressOfResource(['static', 'sounds', source]);
  const address = resolveAssetURL(source);
  return isBrowser() && buildStamp() ? `${address}?v=${buildStamp()}` : address;
}

/** The resource folder's `static` is the root of the pages' origin, and packages have their own place. */
function addressOfResource([folder, ...path]: readonly string[]): string {
  const below = path.map(encodeURIComponent).join('/');
  return folder === 'internal_packages' ? `/packages/${below}` : `/${below}`;
}
