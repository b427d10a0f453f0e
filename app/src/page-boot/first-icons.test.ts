import { expect, it } from 'vitest';
import { FIRST_ICONS } from './first-icons';

const BUILD_STEP = '../../../scripts/draw-icons.mjs';

it('names drawings that there are', async () => {
  const { iconPaths } = await import(/* @vite-ignore */ BUILD_STEP);
  const paths = Object.values(iconPaths());
  const wanted = [...FIRST_ICONS.pictures, ...FIRST_ICONS.masks];
  expect(paths).toEqual(expect.arrayContaining(wanted.map(name => `images/icons/${name}.svg`)));
});
