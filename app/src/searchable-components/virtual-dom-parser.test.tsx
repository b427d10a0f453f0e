// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { VirtualDOMParser } from './virtual-dom-parser';

afterEach(removeRendered);

const Field = () => <input />;
const tree = (
  <main>
    <h1>About lunch</h1>
    {3} {'later lunches'} and lun<b>ch</b>
    <p>ch</p>
    <Field />
    <Field />
  </main>
);

it('marks what is drawn, and leaves everything else in its place', () => {
  const { container, draw } = render(tree);
  const fields = [...container.querySelectorAll('input')];
  const text = container.textContent;
  const parser = new VirtualDOMParser('region');
  draw(parser.highlightSearch(tree, parser.getElementsWithNewMatchNodes(tree, 'LUNCH', 1)));
  const matches = [...container.querySelectorAll<HTMLElement>('.search-match')];
  expect(
    matches.map(({ textContent, className, dataset }) =>
      [dataset.renderIndex, textContent, className].join(' '),
    ),
  ).toEqual([
    '0 lunch search-match ',
    '1 lunch search-match current-match',
    '2 lun search-match ',
    '3 ch search-match ',
  ]);
  expect(container.textContent).toBe(text);
  expect([...container.querySelectorAll('input')]).toEqual(fields);
});
