import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { plainKey } from './content-key';

type Transformer = (typeof import('./inline-style-transformer'))['InlineStyleTransformer'];

const asked: { html: string; key: string }[] = [];
let answer: (answer: { html: string; key: string }) => void;
let transformer: Transformer;

beforeAll(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('window', {
    quenbyHost: {
      boot: { platform: 'linux' },
      send: (_channel: string, question: { html: string; key: string }) => asked.push(question),
      on: (_channel: string, listener: typeof answer) => (answer = listener),
    },
  });
  ({ InlineStyleTransformer: transformer } = await import('./inline-style-transformer'));
});
beforeEach(() => void (asked.length = 0));
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const questions = (count: number) => vi.waitFor(() => expect(asked).toHaveLength(count));

it('asks nobody about a text without style sheets', async () => {
  expect(await transformer.run('<b style="color: red">a</b>')).toBe('<b style="color: red">a</b>');
  expect(await transformer.run('')).toBe('');
  expect(asked).toEqual([]);
});

it('asks once for all who want the same at the same time', async () => {
  const html = '<STYLE>p{}</STYLE><p>a</p>';
  const results = Promise.all([transformer.run(html), transformer.run(html)]);
  await questions(1);
  const { key } = asked[0]!;
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  answer({ html: 'of nobody', key: 'other' });
  answer({ html: 'inlined', key });
  expect(await results).toEqual(['inlined', 'inlined']);

  void transformer.run(html);
  await questions(2);
});

it('uncovers style sheets in comments, and goes on without an answer', async () => {
  const hidden = '<style type="text/css">\n<!-- p{color:red} --></style>';
  const withAddress = '<style><!-- p{background:url(//a)} --></style>';
  const result = transformer.run(`a${hidden}${withAddress}`);
  await questions(1);
  const { html } = asked[0]!;
  expect(html).toMatch(/^a<style>\s*p,/);
  expect(html.endsWith(`</style><style> p{color:red} </style>${withAddress}`)).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await result).toBe('a');
});

it('names texts also where there is no digest', () => {
  expect(plainKey('')).toBe('811c9dc5-1505-0');
  expect(plainKey('a')).toBe('e40c292c-2b606-1');
});
