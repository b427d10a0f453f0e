/*
 * Checks what ErrorLogger sends to the main process and what it prints. A stubbed window with a
 * quenbyHost makes the logger believe it runs in a window, so its reports land in the mock "sent"
 * and its console errors in "printed". lastReport parses both JSON texts of the latest report back
 * into objects.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ErrorLogger } from './error-logger';

const sent = vi.fn();
const printed = vi.fn();
const settings = { inSpecMode: false, inDevMode: false, resourcePath: '/' };

beforeEach(() => {
  sent.mockClear();
  // Clearing would keep an implementation, and one test makes this mock throw. The other mock gets
  // its failure for a single call only, which that test uses up.
  printed.mockReset();
  vi.spyOn(console, 'error').mockImplementation(printed);
  const host = { boot: { platform: 'linux' }, sendSync: sent };
  vi.stubGlobal('window', { quenbyHost: host });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const lastReport = () => {
  const { errorJSON, extra } = sent.mock.lastCall![1];
  return { error: JSON.parse(errorJSON), extra: JSON.parse(extra) };
};

describe('ErrorLogger in a window', () => {
  it('sends an error with all its fields', () => {
    const error = Object.assign(new Error('No mail'), { code: 'ENOENT' });
    new ErrorLogger(settings).reportError(error, { url: 'x' });
    expect(sent.mock.lastCall![0]).toBe('report-error');
    expect(lastReport()).toEqual({
      error: { message: 'No mail', code: 'ENOENT', stack: error.stack },
      extra: { url: 'x' },
    });
    expect(printed).toHaveBeenCalledWith(error, { url: 'x' });
  });

  it.each([
    ['oops', 'Empty error reported ("oops")'],
    [null, 'Empty error reported (null)'],
    [{ code: 5 }, 'Empty error reported ({"code":5})'],
  ])('makes an error of %j', (thrown, message) => {
    new ErrorLogger(settings).reportError(thrown);
    const { error } = lastReport();
    // An object's fields must survive, here the code 5, and null adds none. The string is left out
    // because spreading it would expect its letters as fields 0 to 3.
    expect(error).toMatchObject({ message, ...Object(thrown === 'oops' ? {} : thrown) });
    expect(error.stack).toContain('error-logger.test');
  });

  it('sends what is left of an error that runs in circles', () => {
    // The circle makes JSON.stringify throw for the error and for the extra alike, so the first
    // falls back to its message and stack and the second to an empty object.
    const extra: Record<string, unknown> = {};
    extra.self = extra;
    new ErrorLogger(settings).reportError(Object.assign(new Error('Round'), { extra }), extra);
    expect(lastReport()).toMatchObject({
      error: { message: 'Recovered Error: Round' },
      extra: {},
    });
  });

  it('never fails, since its failure would be reported to it', () => {
    const broken = () => {
      throw new Error('EPIPE');
    };
    // Both ways out fail in the same call, which shows that each failure is caught by itself.
    sent.mockImplementationOnce(broken);
    printed.mockImplementation(broken);
    expect(() => new ErrorLogger(settings).reportError(new Error('No mail'))).not.toThrow();
  });
});

it('prints debug output in development mode, and only what is to be shown', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'debug'); // put back afterwards
  for (const inDevMode of [false, true]) {
    new ErrorLogger({ ...settings, inDevMode });
    // The first argument is a switch and is not printed. Of the four calls in the two rounds, only
    // the one with true in development mode gets through.
    console.debug(true, 'shown', inDevMode);
    console.debug(false, 'hidden');
  }
  expect(log.mock.calls).toEqual([['shown', true]]);
});
