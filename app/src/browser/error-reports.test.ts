/*
 * Feeds takeErrorReport what a page might send and looks at what reaches the report callback, if
 * anything does.
 */
import { expect, it, vi } from 'vitest';
import { takeErrorReport } from './error-reports';

it.each([
  // what the page sends, what is reported
  [{ errorJSON: '{"message":"x","code":5}', extra: '{"line":3}' }, ['x', 5, { line: 3 }]],
  [{ errorJSON: '{"stack":"at y"}' }, ['', undefined, {}]],
  [{ errorJSON: '{}' }, null],
  [{}, null],
  [{ errorJSON: '{"message":"a","line":1,"extract":[],"type":"Parse"}' }, null],
])('%j is reported as %j', (sent, expected) => {
  // A stack alone is enough for a report, with an empty message. The last row has a message, but
  // its numeric line, extract array and type mark a style sheet error.
  const report = vi.fn();
  takeErrorReport(sent, report);
  const [error, extra] = report.mock.calls[0] ?? [];
  expect(error ? [error.message, error.code, extra] : null).toEqual(expected);
});

it('reports a report that cannot be read', () => {
  const report = vi.fn();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  takeErrorReport({ errorJSON: '{' }, report);
  expect(report).toHaveBeenCalledWith(expect.any(SyntaxError), {});
});
