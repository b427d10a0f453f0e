/** The program's pictures, listed once by the build: file name to path below the static directory. */
export type ImageManifest = Readonly<Record<string, string>>;

let images: ImageManifest = {};
let platform = '';

/** Called when a window starts. */
export function useImageManifest(manifest: ImageManifest, platformName: string): void {
  images = manifest;
  platform = platformName;
}

/**
 * The path of the picture that fits this system and display best, or none. "icon.png" can be there
 * as "icon-darwin@2x.png", "icon@2x.png", "icon-linux.png" and so on.
 */
export function imageNamed(fullname: string): string | undefined {
  const [base, extension] = fullname.split('.');
  const ratio = globalThis.devicePixelRatio || 1;
  const endings = [
    `-${platform}@${ratio}x`,
    `@${ratio}x`,
    `-${platform}`,
    '',
    `-${platform}@2x`,
    '@2x',
    `-${platform}@1x`,
    '@1x',
  ];
  const name = endings
    .map(ending => `${base}${ending}.${extension}`)
    .find(candidate => Object.hasOwn(images, candidate));
  return name && images[name];
}
