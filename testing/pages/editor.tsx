import { useState, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { EDITOR_TO_FORCE_RENDER } from 'slate-dom';
import {
  ComposerEditor,
  type ComposerEditorHandle,
  type ComposerEditorProps,
} from '../../app/src/components/composer-editor/composer-editor';
import { ComposerEditorPlaintext } from '../../app/src/components/composer-editor/composer-editor-plaintext';
import {
  convertFromHTML,
  convertToHTML,
  convertToPlainText,
} from '../../app/src/components/composer-editor/conversion';
import type { LiveEditor } from '../../app/src/components/composer-editor/document-model';
import type { EditorChange } from '../../app/src/components/composer-editor/editor-value';
import { Message } from '../../app/src/flux/models/message';
import { quotableBody } from '../../app/src/flux/stores/drafts/quoted-body';
import { installHub, type ExportsHub } from '../../app/src/global/hub';
import { PopoverStore } from '../../app/src/flux/stores/popover-store';
import { useImageManifest, type ImageManifest } from '../../app/src/flux/models/utils/image-names';

export { leavesTextAlone } from '../../app/src/components/composer-editor/editor-value';
export { GrammarCheckPluginAPI } from '../../app/src/components/composer-editor/grammar-check-plugins';

installHub({
  AttachmentStore: { pathForFile: ({ id }: { id: string }) => `/config/files/${id}` },
} as unknown as ExportsHub);

/** What tests look at and call. */
export const shown = {
  html: '',
  changes: [] as EditorChange[],
  editor: null as LiveEditor | null,
  handle: null as ComposerEditorHandle | null,
  /** Brings a text that was written elsewhere, in plain text. */
  replaceText: null as ((text: string) => void) | null,
  openedLinks: [] as unknown[],
  files: [] as unknown[],
};

const commands = new Map<string, (event: Event) => void>();

// Shows the emoji picker.
void PopoverStore;

let root: Root | null = null;

/** Puts an editor on the page as a composer would, with this text in it. */
export function show(html: string, images: ImageManifest = {}, props: OwnerProps = {}): void {
  useImageManifest(images, 'linux');
  Object.assign(shown, { html, changes: [], openedLinks: [], files: [] });
  mount(<Owner html={html} {...props} />);
}

/** The editor of drafts in plain text. */
export function showPlaintext(text: string): void {
  function PlaintextOwner() {
    const [value, setValue] = useState(text);
    shown.replaceText = setValue;
    return (
      <ComposerEditorPlaintext
        value={value}
        onChange={setValue}
        ref={handle => {
          shown.handle = handle;
        }}
      />
    );
  }
  mount(<PlaintextOwner />);
}

function mount(owner: ReactNode) {
  root?.unmount();
  document.querySelector('.compose-body')?.remove();
  const body = document.createElement('div');
  body.className = 'composer-outer-wrap compose-body';
  document.body.append(body);
  root = createRoot(body);
  root.render(owner);
}

interface OwnerProps extends Partial<ComposerEditorProps> {
  /** How long it takes to give back what has been typed, in milliseconds. */
  readonly delay?: number;
}

function Owner({ html, delay, ...props }: { readonly html: string } & OwnerProps) {
  const [value, setValue] = useState(() => convertFromHTML(html));
  return (
    <ComposerEditor
      {...props}
      value={value}
      onChange={change => {
        shown.changes.push(change);
        if (delay) setTimeout(() => setValue(change.value), delay);
        else setValue(change.value);
      }}
      onUpdatedEditor={editor => (shown.editor = editor ?? shown.editor)}
      onFileReceived={async path => shown.files.push(await path)}
      onBlobReceived={(_file, name) => shown.files.push(name)}
      onPictureReceived={async (picture, contentId) => {
        const given = await picture;
        shown.files.push([typeof given === 'string' ? given : given.name, contentId]);
      }}
      ref={handle => {
        shown.handle = handle;
      }}
    />
  );
}

/** Reads a text as a draft and writes it again. */
export const convert = (html: string) => convertToHTML(convertFromHTML(html));

/** The text of a message as a browser shows it, without empty lines. */
export function visibleLines(html: string): string[] {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const element of body.querySelectorAll<HTMLElement>('*')) {
    const isHidden = element.matches('style, title') || element.style.display === 'none';
    if (isHidden) element.remove();
  }
  const shownBody = document.createElement('div');
  shownBody.append(...body.childNodes);
  document.body.append(shownBody);
  const lines = shownBody.innerText.split('\n').map(line => line.replace(/\s+/g, ' ').trim());
  shownBody.remove();
  return lines.filter(Boolean);
}

/** As when the owner has saved the text, and before the browser tells of what has just been selected. */
export const drawAnew = () => flushSync(() => EDITOR_TO_FORCE_RENDER.get(shown.editor!)!());

export const close = () => root!.unmount();

export const read = convertFromHTML;
export const write = convertToHTML;
export const plainText = () => convertToPlainText(shown.editor!.value);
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
  config: { get: () => true, onDidChange: () => ({ dispose() {} }) },
  getConfigDirPath: () => '/config',
  keymaps: { getBindingsForCommand: (command: string) => KEYS[command] ?? [] },
  themes: { getEmailTextColor: () => 'rgb(38, 36, 31)' },
  windowEventHandler: { openLink: (link: unknown) => shown.openedLinks.push(link) },
};

Object.assign(globalThis, { AppEnv: environment });

const KEYS: Readonly<Record<string, readonly string[]>> = {
  'contenteditable:bold': ['mod+b'],
  'contenteditable:numbered-list': ['mod+shift+7'],
};

type DirectedLine = readonly [text: string, direction: string];

/** The way in which each text of a letter runs: for its reader, in an answer that quotes it, and for who gets that. */
export async function directionsOf(
  letter: string,
): Promise<Readonly<Record<string, DirectedLine[]>>> {
  const quoted = await quotableBody(new Message({ body: letter }), true);
  show(`<div>Thank you</div><blockquote class="gmail_quote">${quoted}</blockquote>`);
  while (!shown.handle) await new Promise(requestAnimationFrame);
  const [reader, recipient] = [quoted, writtenHTML()].map(html => {
    const page = document.createElement('div');
    page.dir = 'auto';
    page.innerHTML = html;
    return page;
  });
  document.body.append(reader!, recipient!);
  const directions = {
    reader: directionsIn(reader!),
    answer: directionsIn(document.querySelector('[data-slate-editor] blockquote')!),
    recipient: directionsIn(recipient!.querySelector('blockquote')!),
  };
  reader!.remove();
  recipient!.remove();
  return directions;
}

function directionsIn(element: Element): DirectedLine[] {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const lines: DirectedLine[] = [];
  while (texts.nextNode()) {
    const { nodeValue, parentElement } = texts.currentNode;
    const text = nodeValue!.replace(/[\s\ufeff]+/g, ' ').trim();
    if (text) lines.push([text, getComputedStyle(parentElement!).direction]);
  }
  return lines;
}
