import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import {
  ComposerEditor,
  type ComposerEditorHandle,
  type ComposerEditorProps,
} from '../../app/src/components/composer-editor/composer-editor';
import {
  convertFromHTML,
  convertToHTML,
} from '../../app/src/components/composer-editor/conversion';
import type { LiveEditor } from '../../app/src/components/composer-editor/document-model';
import type { EditorChange } from '../../app/src/components/composer-editor/editor-value';
import { useImageManifest, type ImageManifest } from '../../app/src/flux/models/utils/image-names';

/** What tests look at and call. */
export const shown = {
  html: '',
  changes: [] as EditorChange[],
  editor: null as LiveEditor | null,
  handle: null as ComposerEditorHandle | null,
  openedLinks: [] as unknown[],
  files: [] as unknown[],
};

const commands = new Map<string, (event: Event) => void>();

let root: Root | null = null;

/** Puts an editor on the page as a composer would, with this text in it. */
export function show(
  html: string,
  images: ImageManifest = {},
  props: Partial<ComposerEditorProps> = {},
): void {
  useImageManifest(images, 'linux');
  Object.assign(globalThis, { AppEnv: environment });
  root?.unmount();
  Object.assign(shown, { html, changes: [], openedLinks: [], files: [] });
  document.body.innerHTML = '<div class="composer-outer-wrap compose-body"></div>';
  root = createRoot(document.body.firstElementChild!);
  root.render(<Owner html={html} {...props} />);
}

function Owner({ html, ...props }: { readonly html: string } & Partial<ComposerEditorProps>) {
  const [value, setValue] = useState(() => convertFromHTML(html));
  return (
    <ComposerEditor
      {...props}
      value={value}
      onChange={change => {
        shown.changes.push(change);
        setValue(change.value);
      }}
      onUpdatedEditor={editor => (shown.editor = editor)}
      ref={handle => {
        shown.handle = handle;
      }}
    />
  );
}

/** Reads a text as a draft and writes it again. */
export const convert = (html: string) => convertToHTML(convertFromHTML(html));

export const writtenHTML = () => convertToHTML(shown.editor!.value);

export function runCommand(name: string): void {
  document.activeElement!.dispatchEvent(new CustomEvent(name, { bubbles: true, cancelable: true }));
}

const environment = {
  commands: {
    add(target: Element, handlers: Record<string, (event: Event) => void>) {
      for (const [name, handle] of Object.entries(handlers)) {
        commands.set(name, handle);
        target.addEventListener(name, handle);
      }
      return { dispose() {} };
    },
  },
  config: { get: () => true },
  keymaps: { getBindingsForCommand: (command: string) => KEYS[command] ?? [] },
  themes: { getEmailTextColor: () => 'rgb(38, 36, 31)' },
  windowEventHandler: { openLink: (link: unknown) => shown.openedLinks.push(link) },
};

const KEYS: Readonly<Record<string, readonly string[]>> = {
  'contenteditable:bold': ['mod+b'],
  'contenteditable:numbered-list': ['mod+shift+7'],
};
