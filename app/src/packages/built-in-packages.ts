import type { PackageFolder, PackageModule } from './package-folder';

export interface BuiltInPackage extends Omit<PackageFolder, 'directory'> {
  readonly folderName: string;
  readonly loadMain?: () => PackageModule;
}

/** The build puts everything here that it finds in `app/internal_packages`. */
export const builtInPackages: readonly BuiltInPackage[] = [];
