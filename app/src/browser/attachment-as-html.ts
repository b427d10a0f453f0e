import { readFile } from 'node:fs/promises';

/** For a word processor's document, or a text in Markdown. What it says is a stranger's. */
export async function attachmentAsHTML(path: string): Promise<string> {
  if (/\.docx$/i.test(path)) {
    const { default: mammoth } = await import('mammoth');
    return (await mammoth.convertToHtml({ path })).value;
  }
  const { marked } = await import('marked');
  return marked.parse(await readFile(path, 'utf8'));
}
