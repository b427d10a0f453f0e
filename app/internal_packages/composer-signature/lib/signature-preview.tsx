import { Platform, SIGNATURE_ICONS, SanitizeTransformer } from 'quenby-exports';
import type { HTMLAttributes } from 'react';

interface SignaturePreviewProps extends HTMLAttributes<HTMLDivElement> {
  readonly html: string;
}

/** The pictures that recipients get from the web; they need not be fetched from there. */
const OWN_ICONS = Platform.resolveAssetURL('quenby://composer-signature/assets/');

/** A signature as it looks in a message. */
export function SignaturePreview({ html, ...passedOn }: SignaturePreviewProps) {
  const safe = SanitizeTransformer.runSyncForAppDocument(html);
  const __html = SIGNATURE_ICONS ? safe.replaceAll(SIGNATURE_ICONS, OWN_ICONS) : safe;
  return <div dir="auto" {...passedOn} dangerouslySetInnerHTML={{ __html }} />;
}
