import { Unsupported } from './unsupported';

/** One extension that the server lacks would make it refuse the whole script. */
export function need(
  extension: string,
  requires: Set<string>,
  capabilities: ReadonlySet<string>,
): void {
  if (!capabilities.has(extension)) throw new Unsupported(`server has no ${extension} extension`);
  requires.add(extension);
}
