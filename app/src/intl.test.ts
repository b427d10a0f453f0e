import { describe, expect, it } from 'vitest';
import { localized } from './intl';

describe('localized', () => {
  it.each([
    ['%@ others', [5], '5 others'],
    ['%2$@ of %1$@', [3, 10], '10 of 3'],
    ['%@ others', [], '%@ others'],
    ['Open %@', ['$& costs $1'], 'Open $& costs $1'],
  ])('fills %j with %j', (text, values, filled) => {
    expect(localized(text, ...values)).toBe(filled);
  });
});
