/** Makes a page of `docs/plugins.md`, which the program opens for those who want to write a plug-in. */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { marked } from 'marked';
import { root } from './project.mjs';

export async function writePluginGuide(staticFolder) {
  const guide = await readFile(join(root, 'docs', 'plugins.md'), 'utf8');
  await writeFile(join(staticFolder, 'plugins.html'), page(marked.parse(guide)));
}

const page = content => `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width" />
  <title>Plug-ins and themes for Quenby</title>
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
