import { mkdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join } from 'node:path';
import type { OpenDialogOptions, SaveDialogOptions } from '../../app/src/platform/dialog-options';
import type { HostWindow } from '../contract';
import type { PageLink } from '../page-link';
import { dialogChannels, type FileChoice, type FileChooserContent } from './dialog-channels';
import type { DialogWindows } from './dialog-windows';
import { viewFolder } from './folder-view';
import { findPlaces, isFolder } from './places';

/** The texts of the chooser itself; whatever else it says comes from its caller. */
export const FILE_CHOOSER_TEXTS = [
  'Open',
  'Save',
  'Save File',
  'Choose Folder',
  'Cancel',
  'Home',
  'Name',
  'Size',
  'Modified',
  'New Folder',
  'Show Hidden Files',
  'This folder is empty.',
  'This folder cannot be shown.',
  'The folder could not be created.',
  'Replace',
  'A file named "%@" already exists. Do you want to replace it?',
  'Replacing it overwrites its contents.',
] as const;

interface FileChoosersOptions {
  readonly windows: DialogWindows;
  readonly link: PageLink;
  /** Gives one of the texts in the person's language. */
  translate(text: string): string;
}

/** Lets the person choose files. Its window may look at any folder, which no other page may. */
export class FileChoosers {
  private lastFolder: string | undefined;

  constructor(private readonly options: FileChoosersOptions) {
    const { windows, link } = options;
    const answer = (channel: string, handler: (...args: string[]) => unknown) =>
      link.onPage(channel, (windowId, ...args: string[]) => {
        if (!windows.isOpen(windowId)) throw new Error(`${channel} is for file choosers only`);
        return handler(...args);
      });
    answer(dialogChannels.listFolder, path => viewFolder(path));
    answer(dialogChannels.makeFolder, (folder, name) => mkdir(join(folder, name)));
    answer(dialogChannels.hasFile, path => stat(path).then(Boolean, () => false));
  }

  async open(options: OpenDialogOptions, parent?: HostWindow, isDark = false): Promise<string[]> {
    const wanted = options.defaultPath;
    const folder = wanted && !(await isFolder(wanted)) ? dirname(wanted) : wanted;
    return this.choose({ purpose: 'open', options, isDark, folder, name: '' }, parent);
  }

  async save(
    options: SaveDialogOptions,
    parent?: HostWindow,
    isDark = false,
  ): Promise<string | undefined> {
    const wanted = options.defaultPath ?? '';
    const namesFolder = wanted !== '' && (await isFolder(wanted));
    const [path] = await this.choose(
      {
        purpose: 'save',
        options,
        isDark,
        // A name alone may come from a stranger's message: folders in it lead nowhere.
        folder: namesFolder ? wanted : isAbsolute(wanted) ? dirname(wanted) : undefined,
        name: namesFolder ? '' : basename(wanted),
      },
      parent,
    );
    return path;
  }

  private async choose(
    content: Pick<FileChooserContent, 'purpose' | 'options' | 'isDark' | 'name'> & {
      readonly folder: string | undefined;
    },
    parent?: HostWindow,
  ): Promise<string[]> {
    const texts = Object.fromEntries(
      FILE_CHOOSER_TEXTS.map(text => [text, this.options.translate(text)]),
    );
    const places = await findPlaces(texts.Home!);
    const folder = await firstFolder([content.folder, this.lastFolder, homedir(), '/']);
    const title =
      content.options.title || texts[content.purpose === 'save' ? 'Save File' : 'Open']!;
    const answer = await this.options.windows.ask(
      { kind: 'file-chooser', ...content, places, folder, texts },
      { title, width: 820, height: 540, resizable: true, parent },
    );
    // Nothing when the window was closed.
    const choice = answer as FileChoice | undefined;
    if (!choice || choice.paths.length === 0) return [];
    this.lastFolder = choice.folder;
    return [...choice.paths];
  }
}

async function firstFolder(candidates: readonly (string | undefined)[]): Promise<string> {
  for (const path of candidates) if (path && (await isFolder(path))) return path;
  return '/';
}
