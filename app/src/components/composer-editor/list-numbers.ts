import { Node, Path } from 'slate';
import type { EditorElement, LiveEditor } from './document-model';
import { isItem } from './list-editing';

/** What a numbered list begins with, unless that is 1. */
export const firstNumberOf = ({ data }: EditorElement) => data?.start as number | undefined;

/** The items below the caret keep their numbers, while `change` parts them from those above. */
export function keepNumbers(editor: LiveEditor, change: () => void): void {
  const below = [...editor.levels({ match: isItem })].flatMap(([, path]) => {
    const list = Node.parent(editor, path) as EditorElement;
    const next = Path.next(path);
    if (list.type !== 'ol_list' || !Node.has(editor, next)) return [];
    return { number: (firstNumberOf(list) ?? 1) + next.at(-1)!, item: editor.pathRef(next) };
  });
  change();
  for (const { number, item } of below) {
    const path = item.unref()!;
    const list = Path.parent(path);
    const start = number - path.at(-1)!;
    const { data } = Node.get(editor, list) as EditorElement;
    if (start !== 1) editor.setNodes({ data: { ...data, start } }, { at: list });
  }
}
