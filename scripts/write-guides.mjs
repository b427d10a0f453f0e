/**
 * Makes the pages that the program opens for whoever wants to know more: of `docs/plugins.md`, and of each file
 * in `docs/help`.
 */
import { mkdir, readFile, readdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { marked } from 'marked';
import { root } from './project.mjs';

const docs = join(root, 'docs');

export async function writeGuides(staticFolder) {
  const helpFolder = join(staticFolder, 'help');
  await mkdir(helpFolder, { recursive: true });
  const help = await readdir(join(docs, 'help'));
  await Promise.all([
    writePage(join(docs, 'plugins.md'), staticFolder),
    ...help.map(name => writePage(join(docs, 'help', name), helpFolder)),
  ]);
}

async function writePage(source, folder) {
  const text = await readFile(source, 'utf8');
  const [, title] = /^# (.+)$/m.exec(text);
  const content = marked.parse(text).replace(/href="([\w-]+)\.md"/g, 'href="$1.html"');
  await writeFile(join(folder, `${basename(source, '.md')}.html`), page(title, content));
}

const page = (title, content) => `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width" />
  <title>${title}</title>
  <style>
    :root { color-scheme: light dark; }
    body { max-width: 50rem; margin: 2rem auto; padding: 0 1rem; font: 16px/1.55 sans-serif; }
    h2 { margin-top: 2.5rem; }
    pre, code { border-radius: 4px; background: rgb(128 128 128 / 14%); font-size: 0.9em; }
    code { padding: 0.1em 0.3em; }
    pre { padding: 0.8rem 1rem; overflow-x: auto; }
    pre code { padding: 0; background: none; font-size: 1em; }
    table { border-collapse: collapse; }
    th, td { padding: 0.4rem 0.8rem 0.4rem 0; border-bottom: 1px solid rgb(128 128 128 / 30%); text-align: start; vertical-align: top; }
  </style>
${content}</html>
`;
