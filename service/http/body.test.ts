import type { IncomingMessage } from 'node:http';
import { Readable } from 'node:stream';
import { expect, it } from 'vitest';
import { readJson } from './body';

const read = (text: string) => {
  const request = Object.assign(Readable.from([Buffer.from(text)]), { headers: {} });
  return readJson(request as unknown as IncomingMessage, 64_000_000);
};

it.each(['[],', '{},', '0,', '"",'])('refuses millions of %s before it reads them', async value => {
  await expect(read(`{"a":[${value.repeat(2_000_001)}0]}`)).rejects.toMatchObject({ status: 413 });
});

it('reads a letter with whatever signs', async () => {
  const letter = { body: '{"a\\": [1, 2]}\\'.repeat(1_500_000) };
  expect(await read(JSON.stringify(letter))).toEqual(letter);
});
