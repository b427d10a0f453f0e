import { hostOfWindow } from './current-platform';
import { askHost } from './host-requests';

/**
 * The file that a drag hands to other programs. The drag has to have it when it starts, and the page gets it a
 * moment after asking: so whoever can be dragged asks as soon as the button goes down. Where that takes too
 * long, and in browsers, the drag goes without it.
 */
let prepared: { readonly name: string; path?: string; file?: File } | undefined;

/** @param name by which the start of the drag will know the same thing */
export function prepareFileForDrag(name: string, path: string | Promise<string>): void {
  const host = hostOfWindow();
  if (!host) return;
  const next: typeof prepared = { name };
  prepared = next;
  Promise.resolve(path)
    .then(async place => Object.assign(next, { path: place, file: await host.fileAt(place) }))
    .catch(error => console.warn('[drag] Other programs will get no file', error));
}

export function addFileToDrag(name: string, data: DataTransfer): void {
  if (prepared?.name !== name || !prepared.file) return;
  data.items.add(prepared.file);
  // File managers give their copy the mode of the original, which is the person's alone.
  void askHost('files:set-usual-mode', prepared.path!);
}
