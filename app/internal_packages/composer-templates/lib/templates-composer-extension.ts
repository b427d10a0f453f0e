import { ComposerExtension, localized, type Message } from 'quenby-exports';

/** How templates of earlier times mark what is still to be written. */
const EMPTY_AREA = /<code\b[^>]*empty[^>]*>/i;

/** Keeps people from sending what they have not filled in. */
export class TemplatesComposerExtension extends ComposerExtension {
  static override warningsForSending({ draft }: { draft: Message }): string[] {
    if (!EMPTY_AREA.test(draft.body ?? '')) return [];
    return [localized('The message contains an empty template area.')];
  }
}
