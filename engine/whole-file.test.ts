import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { expect, it } from 'vitest';
import { writeWholeFile } from './whole-file';

it('leaves one whole file, however often it is on its way', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'whole-file-'));
  const path = join(folder, 'plan.pdf');
  const content = () => Readable.from([Buffer.from('the '), Buffer.from('plan')]);
  await Promise.all([1, 2, 3].map(() => writeWholeFile(path, content())));
  expect(await readdir(folder)).toEqual(['plan.pdf']);
  expect(await readFile(path, 'utf8')).toBe('the plan');
  await rm(folder, { recursive: true });
});
