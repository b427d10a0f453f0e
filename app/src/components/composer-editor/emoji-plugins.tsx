import { isComposing } from '../../platform/composing-keys';
import {
  stringData,
  writtenAsDrawn,
  type ComposerEditorPlugin,
  type HtmlRule,
} from './editor-plugin';
import { characterOf } from './emoji/emoji-names';
import {
  EMOJI_TYPE,
  EMOJI_TYPING_TYPE,
  followTyping,
  startTyping,
  swapEmojiMarkFor,
  typedEmojiAt,
  updateEmojiMark,
} from './emoji/emoji-typing';
import { FloatingEmojiPicker } from './emoji/floating-emoji-picker';
import { ImageBasedEmoji } from './emoji/image-based-emoji';
import { ToolbarEmojiButton } from './emoji/toolbar-emoji-button';

export { getEmojiImagePath, getEmojiSuggestions, searchEmojiNames } from './emoji/emoji-names';
export { EMOJI_TYPE, swapEmojiMarkFor, updateEmojiMark };

const renderNode: ComposerEditorPlugin['renderNode'] = (props, _editor, next) => {
  const { node, attributes, children, targetIsHTML } = props;
  if (node.type !== EMOJI_TYPE) return next();
  const name = stringData(node.data, 'name');
  return (
    <span {...attributes} data-emoji-name={name}>
      {targetIsHTML ? characterOf(name) : <ImageBasedEmoji name={name} />}
      {!targetIsHTML && children}
    </span>
  );
};

const renderMark: ComposerEditorPlugin['renderMark'] = ({ mark, children }, _editor, next) =>
  mark.type === EMOJI_TYPING_TYPE ? <span data-emoji-typing>{children}</span> : next();

const readEmoji: HtmlRule['deserialize'] = element => {
  const name = element.dataset.emojiName;
  return name ? { type: EMOJI_TYPE, data: { name }, children: [] } : undefined;
};

/** Without suggestions they move the caret, which would be caught behind every colon. */
const isVerticalArrow = (key: string) => key === 'ArrowDown' || key === 'ArrowUp';

const EmojiPlugin: ComposerEditorPlugin = {
  toolbarComponents: [ToolbarEmojiButton],
  topLevelComponent: FloatingEmojiPicker,
  renderNode,
  renderMark,
  rules: [{ deserialize: readEmoji, ...writtenAsDrawn({ renderNode, renderMark }) }],

  onKeyDown(event, editor, next) {
    const mark = typedEmojiAt(editor);
    if (!mark || isComposing(event.nativeEvent)) return next();
    if ([' ', 'Enter', 'Return'].includes(event.key)) {
      // Who types fast lets go of the last letter later.
      const latest = followTyping(editor, mark);
      if (latest) swapEmojiMarkFor(editor, latest, latest.picked);
      if (!latest?.picked) return next();
    } else if (isVerticalArrow(event.key) && mark.suggestions.length > 0) {
      const { suggestions, picked } = mark;
      const step = event.key === 'ArrowDown' ? 1 : -1;
      const index = suggestions.indexOf(picked!) + step + suggestions.length;
      const next = suggestions[index % suggestions.length] ?? null;
      updateEmojiMark(editor, mark, { ...mark, picked: next });
    } else if (event.key === 'Escape' && mark.suggestions.length > 0) {
      // Only the list goes. Outside of the text, the next letters would be shortcuts.
      swapEmojiMarkFor(editor, mark);
    } else {
      return next();
    }
    event.preventDefault();
  },

  onKeyUp({ key }, editor, next) {
    const mark = typedEmojiAt(editor);
    if (!mark) startTyping(editor);
    else if (key.length === 1 || key === 'Backspace' || key === 'Delete')
      followTyping(editor, mark);
    next();
  },
};

export default [EmojiPlugin];
