import type { MetadataJSON } from '../model-json';

const ADDRESS = /(\shref=")([^"]*)/g;

/** A link that leads past the hosted service, which counts who follows it. */
interface MarkedLink {
  readonly url: string;
  readonly redirect_url: string;
}

/**
 * The text with its links as the sender has written them. Plain text shows addresses, and marked ones are long
 * and tell nobody where they lead.
 */
export function withUnmarkedLinks(html: string, metadata: readonly MetadataJSON[]): string {
  const marks = metadata.find(({ pluginId }) => pluginId === 'link-tracking')?.value;
  const links = Array.isArray(marks?.['links']) ? (marks['links'] as readonly MarkedLink[]) : [];
  if (links.length === 0) return html;
  const written = new Map(links.map(({ url, redirect_url }) => [redirect_url, url]));
  return html.replace(ADDRESS, (whole, start: string, address: string) => {
    const url = written.get(address.replace(/\?.*/s, ''));
    return url === undefined ? whole : start + inAttribute(url);
  });
}

function inAttribute(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
}
