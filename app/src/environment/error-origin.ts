/** A package as far as an error's stack can name it. */
interface PackagePlace {
  readonly name: string;
  readonly directory: string;
}

export interface ErrorOrigin<Place extends PackagePlace> {
  /** Packages whose folder is named anywhere in the stack. */
  readonly involved: readonly Place[];
  /** Those in whose code the error was thrown. */
  readonly culprits: readonly Place[];
}

/** Finds the packages that a stack passes through. */
export function originOf<Place extends PackagePlace>(
  stack: string,
  packages: readonly Place[],
): ErrorOrigin<Place> {
  const [, firstFrame = ''] = stack.split('\n');
  return {
    involved: packagesNamedIn(stack, packages),
    culprits: packagesNamedIn(firstFrame, packages),
  };
}

function packagesNamedIn<Place extends PackagePlace>(
  text: string,
  packages: readonly Place[],
): Place[] {
  const paths = text.match(/(?:\/[\w-]+)+/g) ?? [];
  const names = new Set(paths.flatMap(path => path.split('/')));
  return packages.filter(({ directory }) => names.has(directory.split('/').at(-1)!));
}
