import { expect, it } from 'vitest';
import { flatMarkup } from './flat-markup';

it('keeps all of a message, and all texts of one that was made to stop the window', () => {
  const usual = `${'<div class="a"><br>'.repeat(900)}x${'</div>'.repeat(900)}<p>y</p>`;
  expect(flatMarkup(usual)).toBe(usual);
  const deep = flatMarkup(`${'<b>x'.repeat(5000)}${'</b>'.repeat(5000)}<i>y</i>`);
  expect(deep.match(/<b>/g)).toHaveLength(1000);
  expect(deep.match(/<\/b>/g)).toHaveLength(1000);
  expect(deep.match(/x/g)).toHaveLength(5000);
  expect(deep.endsWith('<i>y</i>')).toBe(true);
});
