import { expect, it } from 'vitest';
import { ResizableHandle } from '../components/resizable-region';
import { FLEXIBLE, measuredColumns } from './sheet-columns';

const { Left, Right } = ResizableHandle;

it.each([
  [
    'the widest column takes the room that is left, and the others move their edge towards it',
    {
      side: [{ minWidth: 165, maxWidth: 250 }],
      list: [{ maxWidth: 500 }],
      mail: [{}],
      contact: [{ maxWidth: 300 }],
    },
    [
      [165, 250, Right],
      [0, 500, Right],
      [0, FLEXIBLE, Left],
      [0, 300, Left],
    ],
  ],
  [
    'the first of equals is the widest',
    { list: [{ maxWidth: 500 }], mail: [{ maxWidth: 500 }] },
    [
      [0, FLEXIBLE, Left],
      [0, 500, Left],
    ],
  ],
  [
    'the components of a column agree on what suits them all',
    { list: [{ minWidth: 100, maxWidth: 500 }, { minWidth: 200 }, undefined], mail: [] },
    [
      [200, 500, Right],
      [0, FLEXIBLE, Left],
    ],
  ],
])('%s', (_, styles: Record<string, any[]>, expected) => {
  const locations = Object.keys(styles).map(id => ({ id, Toolbar: { id: `${id}:Toolbar` } }));
  const columns = measuredColumns(
    locations,
    ({ id }) => styles[id]!.map(containerStyles => ({ containerStyles })),
    () => undefined,
  );
  expect(columns.map(({ minWidth, maxWidth, handle }) => [minWidth, maxWidth, handle])).toEqual(
    expected,
  );
});
