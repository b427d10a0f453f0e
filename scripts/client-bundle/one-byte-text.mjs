import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { decode, encode } from '@jridgewell/sourcemap-codec';

const WIDE_CHARACTER = /[^\x00-\xff]/g;

/**
 * Browsers read a script faster, and keep it in half the memory, when no character needs a second byte.
 * The bundler sees to that in texts, but leaves patterns and comments as they are.
 *
 * @param path of the finished script. Its source map lies beside it, if it has one
 */
export async function keepToOneByte(path) {
  const script = await readFile(path, 'utf8');
  const mapPath = `${path}.map`;
  if (!existsSync(mapPath)) {
    await writeFile(path, withoutWideCharacters(script, '').script);
    return;
  }
  const { mappings, ...others } = JSON.parse(await readFile(mapPath, 'utf8'));
  const narrow = withoutWideCharacters(script, mappings);
  await writeFile(path, narrow.script);
  await writeFile(mapPath, JSON.stringify({ ...others, mappings: narrow.mappings }));
}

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
