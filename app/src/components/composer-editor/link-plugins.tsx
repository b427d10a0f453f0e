import { RegExpUtils } from '../../regexp-utils';
import { autoReplace, isTyping, KEY_GOES_ON, type Replacement } from './auto-replace';
import type { LiveEditor } from './document-model';
import {
  stringData,
  writtenAsDrawn,
  type ComposerEditorPlugin,
  type HtmlRule,
} from './editor-plugin';
import { blocksAtFocus } from './editor-value';
import { isItem } from './list-editing';
import { activeMarksOf, insertMarkedText, removeMarks } from './mark-changes';
import { BuildMarkButtonWithValuePicker } from './toolbar-component-factories';

export const LINK_TYPE = 'link';

/** The keys after which an address counts as complete, and what they insert. */
const TriggerKeyValues: Readonly<Record<string, string>> = {
  ' ': ' ',
  Enter: '\n',
  Return: '\n',
};

const isLinkActive = (editor: LiveEditor) =>
  activeMarksOf(editor).some(mark => mark.type === LINK_TYPE);

const renderMark: ComposerEditorPlugin['renderMark'] = (props, _editor, next) => {
  const { mark, children, targetIsHTML } = props;
  if (mark.type !== LINK_TYPE) return next();
  const href = stringData(mark.data, 'href') || undefined;
  if (targetIsHTML) {
    return (
      <a href={href} title={href}>
        {children}
      </a>
    );
  }
  return (
    <span
      className="link"
      title={href}
      spellCheck={false}
      onClick={({ ctrlKey, metaKey, altKey }) => {
        if (!href || !(ctrlKey || metaKey || altKey)) return;
        AppEnv.windowEventHandler.openLink({ href, metaKey });
      }}
    >
      {children}
    </span>
  );
};

const readLink: HtmlRule['deserialize'] = (element, next) => {
  if (element.localName !== 'a') return undefined;
  const href = element.getAttribute('href');
  const mark = { type: LINK_TYPE, ...(href !== null && { data: { href } }) };
  return { mark, content: next(element.childNodes) };
};

const BaseLinkPlugin: ComposerEditorPlugin = {
  toolbarComponents: [
    BuildMarkButtonWithValuePicker({
      type: LINK_TYPE,
      field: 'href',
      iconClassOn: 'fa fa-link',
      iconClassOff: 'fa fa-link',
      placeholder: 'http://',
    }),
  ],
  renderMark,
  rules: [{ deserialize: readLink, ...writtenAsDrawn({ renderMark }) }],

  /** A lone address becomes a link to itself. */
  onPaste(event, editor, next) {
    const { clipboardData } = event;
    const text = clipboardData.getData('text/plain');
    const pattern = RegExpUtils.urlRegex({
      matchStartOfString: true,
      matchTailOfString: true,
      matchShortNames: true,
    });
    if (clipboardData.getData('text/html') || !text || !pattern.test(text)) return next();
    event.preventDefault();
    insertMarkedText(editor, text, { type: LINK_TYPE, data: { href: text } });
  },

  /** What is typed behind a link does not belong to it. */
  onKeyDown(event, editor, next) {
    const endsWord = [' ', 'Enter', 'Return'].includes(event.key) && isTyping(event);
    if (endsWord && isLinkActive(editor)) {
      removeMarks(editor, LINK_TYPE);
    }
    next();
  },

  appCommands: {
    'contenteditable:insert-link': ({ target }) => {
      const icon = (target as Element).closest('.RichEditor-root')?.querySelector('.fa.fa-link');
      const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
      icon?.closest('button')?.dispatchEvent(press);
    },
  },
};

/** Makes a link of an address that has just been completed. */
const linksAddress = (pattern: RegExp, prefix: string) =>
  autoReplace({
    trigger: Object.keys(TriggerKeyValues),
    before: pattern,
    change: (editor, { run, before, key }: Replacement) => {
      const address = before![0].trimStart();
      const href = prefix + address;
      const present = run.marksOfCharacter(run.offset - 1).find(({ type }) => type === LINK_TYPE);
      // Somebody has chosen where it leads, unless the address has only been written on.
      const hasOwnTarget = present && !href.startsWith(stringData(present.data, 'href'));
      if (!hasOwnTarget) {
        run.delete(run.offset - address.length, run.offset);
        insertMarkedText(editor, address, { type: LINK_TYPE, data: { href } });
      }
      // In a list, Enter begins the next item.
      if (key !== ' ' && blocksAtFocus(editor).some(isItem)) return KEY_GOES_ON;
      editor.insertText(TriggerKeyValues[key]!);
    },
  });

export default [
  BaseLinkPlugin,
  linksAddress(
    RegExpUtils.emailRegex({ requireStartOrWhitespace: true, matchTailOfString: true }),
    'mailto:',
  ),
  linksAddress(RegExpUtils.urlRegex({ matchTailOfString: true, matchShortNames: true }), ''),
];
