import { WEB_DOMAIN, WEB_SITE } from '../../config/service-addresses';

const DEAD_PICTURE = new RegExp(
  `<img src="https://${WEB_DOMAIN}/signature-assets/[^>]*? alt="([^"]*)"[^>]*>`,
  'g',
);
const DEAD_LINK = new RegExp(`<a href="https://${WEB_DOMAIN}/">(.*?)</a>`, 'g');

/** Signatures have been saved that lead recipients to the web site, and there may be none. */
export function withoutDeadAddresses(signature: string): string {
  if (WEB_SITE) return signature;
  return signature.replace(DEAD_PICTURE, '$1').replace(DEAD_LINK, '$1');
}
