/**
 * Chromium reads a script faster, and keeps it in half the memory, when no character needs a second byte.
 * The bundler sees to that in texts, but leaves patterns and comments as they are.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { decode, encode } from '@jridgewell/sourcemap-codec';

const WIDE_CHARACTER = /[^\x00-\xff]/g;

export const oneByteText = {
  name: 'one-byte-text',
  setup({ initialOptions: { outfile }, onEnd }) {
    onEnd(async ({ errors }) => {
      if (errors.length > 0) return;
      const [script, map] = await Promise.all(
        [outfile, `${outfile}.map`].map(path => readFile(path, 'utf8')),
      );
      const { mappings, ...others } = JSON.parse(map);
      const narrow = withoutWideCharacters(script, mappings);
      await writeFile(outfile, narrow.script);
      await writeFile(`${outfile}.map`, JSON.stringify({ ...others, mappings: narrow.mappings }));
    });
  },
};

/** Escapes them, and moves what the source map tells of the text behind them. */
export function withoutWideCharacters(script, mappings) {
  const places = decode(mappings);
  const lines = script.split('\n').map((line, number) => {
    const escaped = [];
    const narrow = line.replace(WIDE_CHARACTER, (character, column) => {
      escaped.push(column);
      return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;
    });
    if (escaped.length > 0) {
      for (const place of places[number] ?? []) {
        place[0] += 5 * escaped.filter(column => column < place[0]).length;
      }
    }
    return narrow;
  });
  return { script: lines.join('\n'), mappings: encode(places) };
}
