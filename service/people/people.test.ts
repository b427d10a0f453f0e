import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DataFolder } from '../data-folder';
import { ServiceDatabase } from '../service-database';
import { People } from './people';

it('lets nobody in whose password is replaced while it is being tried', async () => {
  const folder = new DataFolder(mkdtempSync(join(tmpdir(), 'quenby-service-')));
  const database = ServiceDatabase.open(folder);
  const people = new People(database);
  const prepare = (password: string) => people.prepare('ann@example.org', password);
  const [first, second] = await Promise.all([prepare('known to others'), prepare('a new one')]);
  const ann = first();
  expect(await people.withPassword('Ann@example.org', 'known to others')).toEqual(ann);
  const trying = people.withPassword('ann@example.org', 'known to others');
  second();
  expect(await trying).toBeUndefined();
  expect(await people.withPassword('ann@example.org', 'a new one')).toEqual(ann);
  database.close();
  rmSync(folder.path, { recursive: true });
});
