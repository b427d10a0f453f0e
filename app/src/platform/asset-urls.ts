const PACKAGE_ADDRESS = /^(?:quenby|pellamy):\/\//;

/** Where a page finds a package's file that is named `quenby://<package>/<path>`. */
export function resolveAssetURL(url: string): string {
  return url.replace(PACKAGE_ADDRESS, '/packages/');
}
