import { SourceMap } from 'node:module';
import { build } from 'esbuild';
import { expect, it } from 'vitest';

const BUILD_STEP = '../../../scripts/client-bundle/one-byte-text.mjs';

it('needs one byte for each character, and still tells the places of its source', async () => {
  const { withoutWideCharacters } = await import(/* @vite-ignore */ BUILD_STEP);
  const source = `export const colon = /[:：]$/u; export const seal = /^印+$/;\nexport const mark = 'ü転';`;
  const { outputFiles } = await build({
    stdin: { contents: source, sourcefile: 'signs.ts' },
    outfile: 'signs.js',
    format: 'esm',
    minify: true,
    sourcemap: true,
    write: false,
  });
  const [map, script] = outputFiles.map(({ text }) => text) as [string, string];
  const narrow = withoutWideCharacters(script, JSON.parse(map).mappings);

  expect(narrow.script).not.toMatch(/[^\x00-\xff]/);
  const module = await import(`data:text/javascript,${encodeURIComponent(narrow.script)}`);
  expect([module.colon.test('To：'), module.seal.test('印印'), module.mark]).toEqual([
    true,
    true,
    'ü転',
  ]);
  const places = new SourceMap({ ...JSON.parse(map), mappings: narrow.mappings });
  const place = places.findEntry(0, narrow.script.indexOf('"\\xFC'));
  expect(place).toMatchObject({
    originalLine: 1,
    originalColumn: source.split('\n')[1]!.indexOf("'"),
  });
});
