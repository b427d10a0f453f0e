import type { UserPackage } from '../platform/app-boot';
import { builtInPackages } from './built-in-packages';
import type { LoadablePackageFolder } from './package-folder';
import { UserModules } from './user-modules';

/** The packages that come with the program; their code is part of its bundle. */
export function builtInFolders(resourcePath: string): LoadablePackageFolder[] {
  return builtInPackages.map(({ folderName, loadMain, ...facts }) => ({
    ...facts,
    directory: `${resourcePath}/internal_packages/${folderName}`,
    loadMain: () => loadMain!(),
  }));
}

/** One of the person's own, whose script has run in this page. */
export function userFolder(facts: UserPackage): LoadablePackageFolder {
  const modules = new UserModules(facts.directory);
  return { ...facts, loadMain: main => modules.loadMain(main) };
}
