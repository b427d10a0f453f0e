import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { StyledFolder } from './boot-styles';
import { namesIn } from './folder-names';

/** The packages that come with the program, as far as their styles are concerned. */
export function shippedPackages(resourcePath: string): StyledFolder[] {
  const parent = join(resourcePath, 'internal_packages');
  return namesIn(parent).map(name => {
    const directory = join(parent, name);
    const manifestText = readFileSync(join(directory, 'package.json'), 'utf8');
    return { directory, manifestText, styles: namesIn(join(directory, 'styles')) };
  });
}
