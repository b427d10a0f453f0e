import { flatMarkup } from '../services/flat-markup';

/** The notes in a description, which some calendars write as a web page. Without empty lines. */
export function extractNotesFromDescription(description: string | null | undefined): string {
  const page = new DOMParser().parseFromString(flatMarkup(description ?? ''), 'text/html');
  const marked = [...page.querySelectorAll<HTMLMetaElement>('meta[itemprop="description"]')];
  const notes =
    marked.length > 0
      ? marked.map(({ content }) => content).join('\n')
      : (page.body.textContent ?? '');
  return notes.replace(/\n{2,}/g, '\n');
}
