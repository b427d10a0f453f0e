// @vitest-environment jsdom
import { act } from 'react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import type { TemplateInstance } from '../mail-rules/template';
import { ScenarioEditor } from './scenario-editor';

const { Template } = ScenarioEditor;
/**
 * A subject and not a plain array, so that a test can add a folder while the select is on the
 * page.
 */
const folders = new BehaviorSubject([{ name: 'Bills', value: 'f1' }]);
const templates = [
  new Template('subject', 'String', { name: 'Subject' }),
  new Template('header', 'String', { name: 'Header', fieldLabel: 'header:' }),
  new Template('folder', 'Enum', { name: 'Folder', values: folders }),
  new Template('star', 'None'),
];

let current: readonly TemplateInstance[];
let draw: ReturnType<typeof render>['draw'];
/**
 * Plays the parent: it keeps the list it is given and draws the editor with it, so each edit makes
 * the full round. Freezing makes a change in place throw instead of passing unnoticed.
 */
const show = (instances: readonly TemplateInstance[]) => {
  current = Object.freeze(instances.map(instance => Object.freeze(instance)));
  draw(<ScenarioEditor instances={current} templates={templates} onChange={show} />);
};
beforeEach(() => {
  ({ draw } = render(null));
  show([{ templateKey: 'subject', comparatorKey: 'endsWith', value: 'Hi' }]);
});
afterEach(removeRendered);

const rows = () => [...document.querySelectorAll<HTMLElement>('.scenario-row')];
/**
 * In the order of the page: template, field if there is one, comparator, value.
 */
const controls = (row = 0) => [...rows()[row]!.querySelectorAll<HTMLInputElement>('select, input')];
const button = (row: number, name: string) =>
  rows()[row]!.querySelector<HTMLElement>(`[aria-label="${name}"]`);
const press = (row: number, name: string) => act(() => button(row, name)!.click());

/**
 * React remembers the last value through a setter on the input itself and ignores an event that
 * brings nothing new. The prototype's setter goes round that memory. Text inputs are heard through
 * `input`, selects through `change`.
 */
function enter(control: HTMLInputElement, value: string) {
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(control), 'value')!;
  set!.call(control, value);
  const type = control.matches('select') ? 'change' : 'input';
  act(() => void control.dispatchEvent(new Event(type, { bubbles: true })));
}

it('adds rows at the end, and keeps the last one', () => {
  expect(button(0, 'Remove')).toBeNull();
  press(0, 'Add');
  press(0, 'Add');
  enter(controls(1)[2]!, 'second');
  press(0, 'Add');
  // The last row was added from row 0 and still landed behind `second`.
  expect(current.map(({ value }) => value)).toEqual(['Hi', 'second', undefined, undefined]);
  for (let count = 0; count < 3; count++) press(0, 'Remove');
  expect(button(0, 'Remove')).toBeNull();
});

it('keeps what was entered when the row becomes something else', () => {
  enter(controls()[0]!, 'header');
  // The header template has a field, which moves the comparator to index 2 and the value to 3.
  enter(controls()[1]!, 'X-List');
  expect(current).toEqual([
    { templateKey: 'header', comparatorKey: 'endsWith', value: 'Hi', field: 'X-List' },
  ]);
  enter(controls()[2]!, 'exists');
  // Only the value input has gone; the `Hi` it held must come back below.
  expect(controls()).toHaveLength(3);
  enter(controls()[2]!, 'contains');
  expect(controls()[3]!.value).toBe('Hi');
});

it('offers what there is at the moment, and nothing', () => {
  enter(controls()[0]!, 'folder');
  const choices = () => [...controls()[1]!.children].map(({ textContent }) => textContent);
  expect(choices()).toEqual(['', 'Bills']);
  enter(controls()[1]!, 'f1');
  expect(current[0]!.value).toBe('f1');
  // The select is already drawn, so this shows that it follows its source without a new list of
  // templates.
  act(() => folders.next([...folders.value, { name: 'Club', value: 'f2' }]));
  expect(choices()).toEqual(['', 'Bills', 'Club']);
  // The choice must reach the instance as null and not as this string.
  enter(controls()[1]!, 'NULL');
  expect(current[0]!.value).toBeNull();
});

it('says what it does not know', () => {
  show([{ templateKey: 'gone' }]);
  // The exact match covers the leading space, and that no control is drawn.
  expect(document.body.textContent).toBe(' Could not find template for instance key: gone');
});
