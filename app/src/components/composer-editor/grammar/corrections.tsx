/*
 * Offers corrections for an underlined issue in two ways: in a popover below the text while the
 * caret is at it, and in a context menu. Both take the replacements from the mark's data, write
 * one through `applyReplacement`, and can have the store dismiss the rule. The popover finds its
 * mark in the editor's value but its place in the drawn DOM, so it appears only after an effect
 * has measured.
 */
import { useEffect, useState } from 'react';
import { Range } from 'slate';
import { localized } from '../../../intl';
import { menuBridge } from '../../../platform';
import { unzoomed } from '../../../platform/page-zoom';
import type { EditorMark, LiveEditor } from '../document-model';
import { stringData, type TopLevelProps } from '../editor-plugin';
import { onPress } from '../toolbar/press';
import { applyReplacement, grammarDecorationAt } from './grammar-decorations';
import { grammarCheck } from './grammar-store';

/** More would hide the text that they are about. */
const MOST_REPLACEMENTS = 5;
const GAP = 4;

const replacementsOf = (mark: EditorMark) =>
  ((mark.data?.replacements as readonly string[] | undefined) ?? []).slice(0, MOST_REPLACEMENTS);

const dismissRule = (mark: EditorMark) =>
  grammarCheck.store?.dismissRule(stringData(mark.data, 'ruleId'));

interface Position {
  readonly left: number;
  readonly top: number;
}

/** What is wrong at the caret, and what to write instead. */
export function FloatingCorrectionPopover({ editor, value }: TopLevelProps) {
  const [position, setPosition] = useState<Position | null>(null);
  const { selection, isFocused } = value;
  const isCaret = selection && isFocused && Range.isCollapsed(selection);
  // Underlines may outlast the store, but the popover does not. A selection of more than a caret
  // shows none either.
  const mark = grammarCheck.store && isCaret ? grammarDecorationAt(value)?.mark : undefined;

  // Measured when the underline is drawn and the caret is in it.
  useEffect(() => {
    const next = mark ? positionBelowCaret() : null;
    // The effect runs for each new value; returning the last object for an unchanged place avoids
    // another render.
    setPosition(last => (last?.left === next?.left && last?.top === next?.top ? last : next));
  }, [mark, value]);

  if (!mark || !position) return null;
  const replacements = replacementsOf(mark);
  return (
    <div className="grammar-correction-popover" style={{ position: 'absolute', ...position }}>
      <div className="grammar-message">
        <b>{stringData(mark.data, 'shortMessage') || localized('Grammar')}</b>
        <p>{stringData(mark.data, 'message')}</p>
      </div>
      {replacements.length > 0 && (
        <div className="grammar-replacements">
          {replacements.map(text => (
            <button
              key={text}
              type="button"
              className="btn btn-small"
              {...onPress(() => applyReplacement(editor, text))}
            >
              {text}
            </button>
          ))}
        </div>
      )}
      <div className="grammar-actions">
        <button
          type="button"
          className="btn btn-small btn-dismiss"
          {...onPress(() => dismissRule(mark))}
        >
          {localized('Ignore rule')}
        </button>
      </div>
    </div>
  );
}

function positionBelowCaret(): Position | null {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return null;
  const element = selection.getRangeAt(0).startContainer.parentElement;
  const underlined = element?.closest('[data-grammar-error]');
  const area = underlined?.closest('.RichEditor-content');
  // The caret may count as being at the issue while its DOM position is in the text next to it,
  // outside the underlined element. Then there is nothing to measure and no popover.
  if (!underlined || !area) return null;
  const { left, bottom } = unzoomed(underlined.getBoundingClientRect());
  const origin = unzoomed(area.getBoundingClientRect());
  // The popover is placed within the content area, so the area's own origin is taken off: a word
  // that ends at 120 in an area that begins at 100 gives a top of 24.
  return { left: left - origin.left, top: bottom - origin.top + GAP };
}

export function showGrammarContextMenu(editor: LiveEditor, mark: EditorMark): void {
  const { shortMessage, message, ruleId } = mark.data ?? {};
  const replacements = replacementsOf(mark);
  menuBridge.popupTemplate([
    { label: String(shortMessage || message || localized('Grammar issue')), enabled: false },
    ...(replacements.length ? [{ type: 'separator' as const }] : []),
    ...replacements.map(text => ({ label: text, click: () => applyReplacement(editor, text) })),
    { type: 'separator' },
    {
      label: localized('Ignore rule'),
      enabled: Boolean(grammarCheck.store && ruleId),
      // The store is looked up at the click, so nothing happens if it has gone since the menu
      // opened.
      click: () => dismissRule(mark),
    },
  ]);
}
