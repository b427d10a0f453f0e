import { VARIABLE_TYPE } from './document-model';
import type { EditorValue } from './editor-value';
import { remembered } from './quoted-text';

const holdsField = remembered(
  node =>
    'children' in node &&
    (('type' in node && node.type === VARIABLE_TYPE) || node.children.some(holdsField)),
);

/** Whether something is left to be filled in. */
export function hasTemplateField({ children }: Pick<EditorValue, 'children'>): boolean {
  return children.some(holdsField);
}
