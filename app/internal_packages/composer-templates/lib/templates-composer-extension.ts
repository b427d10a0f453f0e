import { ComposerExtension, localized, type Message } from 'quenby-exports';

/** What is still to be written: a field, or the mark that templates of earlier times have for it. */
const EMPTY_AREA = /<code\b[^>]*empty[^>]*>|<[a-z]+\b[^>]*\sdata-tvar=/i;

/** Keeps people from sending what they have not filled in. */
export class TemplatesComposerExtension extends ComposerExtension {
  static override warningsForSending({ draft }: { draft: Message }): string[] {
    if (!EMPTY_AREA.test(draft.body ?? '')) return [];
    return [localized('The message contains an empty template area.')];
  }
}
