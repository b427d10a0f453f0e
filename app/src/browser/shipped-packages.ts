import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { StyledFolder } from './boot-styles';
import { namesIn } from './folder-names';

/** The packages that come with the program, as far as their styles are concerned. */
export function shippedPackages(resourcePath: string): StyledFolder[] {
  const parent = join(resourcePath, 'internal_packages');
  return (
    namesIn(parent)
      .map(name => join(parent, name))
      // The bundle leaves out folders that are no packages yet, too.
      .filter(directory => existsSync(join(directory, 'package.json')))
      .map(directory => ({
        directory,
        manifestText: readFileSync(join(directory, 'package.json'), 'utf8'),
        styles: namesIn(join(directory, 'styles')),
      }))
  );
}
