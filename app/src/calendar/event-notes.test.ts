// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { extractNotesFromDescription } from './event-notes';

it('takes no longer for notes that are made of addresses', () => {
  const start = performance.now();
  const notes = `<b>Notes</b> <${'a@'.repeat(50_000)}`;
  expect(extractNotesFromDescription(notes)).toContain('Notes');
  expect(performance.now() - start).toBeLessThan(1000);
});

it('keeps what a calendar has put into an attribute as it is', () => {
  const notes = '<html><meta itemprop="description" content="See https://x.example/?value=1">';
  expect(extractNotesFromDescription(notes)).toBe('See https://x.example/?value=1');
});
