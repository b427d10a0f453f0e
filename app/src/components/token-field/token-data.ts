import type { Model } from '../../flux/models/model';
import { convertToModel } from '../../flux/models/utils/model-json';

/** How tokens travel from one field to another, by the clipboard or by a drag. */

export const TOKENS_TYPE = 'quenby-token-items';
/** What was selected of the typed text beside them. */
const TEXT_TYPE = 'quenby-token-input';
/** For everybody else. */
const PLAIN_TYPE = 'text/plain';

interface CopiedTokens {
  readonly tokens: readonly Model[];
  readonly plainText: string;
  readonly typedText: string | null;
}

export function writeCopiedTokens(data: DataTransfer, copied: CopiedTokens): void {
  data.setData(PLAIN_TYPE, copied.plainText);
  data.setData(TOKENS_TYPE, JSON.stringify(copied.tokens));
  data.setData(TEXT_TYPE, String(copied.typedText));
}

export function writeDraggedTokens(data: DataTransfer, tokens: readonly Model[]): void {
  data.setData(TOKENS_TYPE, JSON.stringify(tokens));
  data.setData(PLAIN_TYPE, tokens.join(', '));
  data.dropEffect = 'move';
  data.effectAllowed = 'move';
}

/** None when the data are not ours, or are broken. */
export function readTokens(data: DataTransfer): Model[] {
  try {
    return JSON.parse(data.getData(TOKENS_TYPE)).map(convertToModel);
  } catch (error) {
    console.error('The tokens could not be read', error);
    return [];
  }
}

/** Undefined when no text was selected. */
export function readTypedText(data: DataTransfer): string | undefined {
  const text = data.getData(TEXT_TYPE);
  return text && text !== 'null' ? text : undefined;
}
