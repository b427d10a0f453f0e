import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the build has written down about itself, in the program's `package.json`. */
export interface BuildManifest {
  readonly version: string;
  readonly commitHash: string;
  /** Runs from a source checkout: developer tools and `--dev` are there. */
  readonly isDeveloperBuild: boolean;
}

export function readBuildManifest(resourcePath: string): BuildManifest {
  const text = readFileSync(join(resourcePath, 'package.json'), 'utf8');
  const { version, commitHash, isDeveloperBuild = false } = JSON.parse(text);
  return { version, commitHash, isDeveloperBuild };
}
