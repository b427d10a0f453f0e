import { imageManifest } from '../src/environment/image-manifest';

const AT_ONCE = 3;

/**
 * Browsers ask for an icon when it is first shown. Without a connection that is too late, and the way back
 * from a conversation would be an empty place. Those that are known already are not asked for again.
 */
export async function fetchIcons(): Promise<void> {
  const isIcon = (path: string) => path.startsWith('images/icons/');
  const icons = [...new Set(Object.values(imageManifest).filter(isIcon))];
  while (icons.length > 0) {
    // Mail has to come through beside them.
    const some = icons.splice(0, AT_ONCE);
    await Promise.all(some.map(path => fetch(path, { cache: 'force-cache', priority: 'low' })));
  }
}
