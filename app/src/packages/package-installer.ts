/*
 * Takes a package folder into the configuration directory and runs its code in the current window.
 * The manifest is checked first, because the name it yields decides the destination. The new tree
 * is then assembled in a work folder and swapped in by renames, and only after that is the
 * application asked for its package list, whose entry carries the script to run.
 */
import { localized } from '../intl';
import { hasEngine, type PackageManifest } from '../package';
import { runScript } from '../page-boot/run-script';
import type { UserPackage } from '../platform/app-boot';
import { askApplication } from '../platform/application-requests';
import { askHost } from '../platform/host-requests';
import { readTextFile } from '../platform/text-files';
import { isValidPackageName } from './package-name';
import { pluginGuide } from './plugin-guide';

/**
 * Copies a package into the configuration directory, where every window finds it from now on, and
 * loads its code into this one. Fails with a text for the person.
 */
export async function installPackage(source: string, configDirPath: string): Promise<UserPackage> {
  // Stays outside the `try`, so that its messages reach the caller without the "Failed to install"
  // prefix.
  const name = await nameOfPackage(source);
  const destination = `${configDirPath}/packages/${name}`;
  try {
    // A package chosen from its own place, with or without one trailing slash, is not copied onto
    // itself but only listed and run.
    if (withoutLastSlash(source) !== destination) {
      await putInPlace(source, destination, `${configDirPath}/.installing-${name}`);
    }
    const installed = (await askApplication('packages:list')).find(
      ({ directory }) => directory === destination,
    );
    if (!installed) throw new Error(`${destination} cannot be read`);
    await runScript(installed.script);
    return installed;
  } catch (error) {
    throw new Error(localized('Failed to install the plugin or theme: %@', messageOf(error)));
  }
}

/** Only of a package that this client can use. */
async function nameOfPackage(folder: string): Promise<string> {
  let manifest: Partial<PackageManifest>;
  try {
    // `Object` turns a manifest of `null` into `{}`, so `hasEngine` can destructure it and the
    // person gets the engines message.
    manifest = Object(JSON.parse(await readTextFile(`${folder}/package.json`)));
  } catch (error) {
    throw new Error(
      localized(
        `The plugin or theme folder you selected doesn't contain a package.json file, or it was invalid JSON. %@`,
        String(error),
      ),
    );
  }
  if (!hasEngine(manifest)) {
    throw new Error(
      localized(
        `The plugin or theme you selected has not been upgraded to support Quenby. If you're the developer, update the package.json's engines field to include "quenby".\n\nFor more information, see this migration guide: %@`,
        pluginGuide(),
      ),
    );
  }
  if (!isValidPackageName(manifest.name)) {
    throw new Error(
      localized(
        'The plugin or theme you selected has an invalid or missing "name" field in its package.json. Names must match /^[a-zA-Z0-9._-]+$/.',
      ),
    );
  }
  return manifest.name;
}

/** Over what is there already, which stays as it was until the new one is complete. */
async function putInPlace(source: string, destination: string, workplace: string) {
  const fresh = `${workplace}/new`;
  const former = `${workplace}/former`;
  await askHost('files:remove-tree', workplace);
  await askHost('files:make-folder', fresh);
  try {
    const isUpdate = await askHost('files:exists', destination);
    // The old files go in first and the source over them, so a file that only the former version
    // has survives the update.
    if (isUpdate) await askHost('files:copy-tree', destination, fresh);
    await askHost('files:copy-tree', source, fresh);
    // The old folder must give up its place before the new one can take it; on a first install,
    // `packages` itself may not exist yet.
    if (isUpdate) await askHost('files:rename', destination, former);
    else await askHost('files:make-folder', parentOf(destination));
    try {
      await askHost('files:rename', fresh, destination);
    } catch (error) {
      if (isUpdate) await askHost('files:rename', former, destination);
      throw error;
    }
  } finally {
    // A failed cleanup must not replace the result or the error; the next install of this name
    // starts by removing the leftovers.
    await askHost('files:remove-tree', workplace).catch(() => {});
  }
}

function messageOf(error: unknown): string {
  return (error as Partial<Error>)?.message || String(error);
}

function withoutLastSlash(path: string): string {
  return path.replace(/\/$/, '');
}

function parentOf(path: string): string {
  return path.slice(0, path.lastIndexOf('/'));
}
