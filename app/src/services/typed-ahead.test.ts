// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { begin, end } from './typed-ahead';

it('takes all keys until the composer is there, also those of the next field', () => {
  const button = document.createElement('button');
  document.body.append(button);
  button.focus();
  begin({ inWindow: true });
  const field = document.activeElement!;
  expect(field.localName).toBe('textarea');
  const tab = new KeyboardEvent('keydown', { key: 'Tab', cancelable: true });
  field.dispatchEvent(tab);
  expect(tab.defaultPrevented).toBe(true);
  end();
  expect(document.activeElement).toBe(button);
});
