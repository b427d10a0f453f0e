import * as description from '../../../../package.json';

interface Description {
  readonly name?: string;
  readonly desktopName?: string;
}

/** The program as its desktop knows it. */
export const packageName = description.name;
/** The file by which menus, launchers and notifications find our name and icon. */
export const desktopName = desktopNameOf(description);
/** By this macOS knows it. */
export const applicationId = 'com.quenby';

export function desktopNameOf({ name, desktopName }: Description): string {
  return desktopName ?? (name ? `${name}.desktop` : 'Quenby.desktop');
}
