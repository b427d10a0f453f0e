/*
 * Completes the typed data, draws it with the chosen template and returns the elements as markup;
 * an unknown or missing template name falls back to `SignatureA`.
 */
import { markupOf } from 'quenby-component-kit';
import type { SignatureData } from 'quenby-exports';
import { ResolveSignatureData } from './resolve-signature-data';
import { SIGNATURE_TEMPLATES, templateNamed } from './signature-templates';

/** The HTML that goes out with every message. */
export function RenderSignatureData(data: SignatureData): string {
  const template = templateNamed(data.templateName) ?? SIGNATURE_TEMPLATES.SignatureA;
  return markupOf(template(ResolveSignatureData(data)));
}
