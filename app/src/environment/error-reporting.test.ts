/*
 * Checks which errors reportError hands to AppEnv.errorLogger and which it keeps back. The stubbed
 * AppEnv has two active packages, one below the resource path and one outside it, and the stacks
 * are made up so that their frames lie in either of them or in core code.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { APIError } from '../flux/errors';
import { reportError } from './error-reporting';

const logged = vi.fn();

beforeEach(() => {
  logged.mockClear();
  vi.stubGlobal('AppEnv', {
    inDevMode: () => false,
    errorLogger: { reportError: logged },
    packages: {
      resourcePath: '/opt/quenby',
      // The second package's name differs from its folder. Stacks name the folder, "notes", while
      // the report is expected to give the name, "my-notes".
      getActivePackages: () => [
        { name: 'composer', directory: '/opt/quenby/internal_packages/composer' },
        { name: 'my-notes', directory: '/config/packages/notes' },
      ],
    },
  });
});

/**
 * The first frame is where the error was thrown. The same two frames thus make a fault of the
 * installed package in one order, and in the other an error of the core that merely passed through
 * it.
 */
const error = (message: string, ...frames: string[]) =>
  Object.assign(new Error(message), { stack: [`Error: ${message}`, ...frames].join('\n') });
const inUserPackage = 'at save (http://quenby.localhost/package-scripts/packages/notes.js:3:1)';
const inComposer = 'at open (/opt/quenby/internal_packages/composer/lib/main.js:3:1)';
const inCore = 'at trigger (http://quenby.localhost/client.js:9:1)';

it.each([
  ['a missing file', error("ENOENT: no such file or directory, open '/x'")],
  ['a refused password', error('SMTP Authentication failed')],
  ['a notice of the engine', error('ResizeObserver loop limit exceeded')],
  ['a closed file', error('EACCES: permission denied')],
  ['what the person has been told', Object.assign(error('no keyring'), { noSentry: true })],
  ['a failed request, which its caller tells of', new APIError('404')],
  ['a fault of a package that the person installed', error('undefined', inUserPackage, inCore)],
])('keeps %s to itself', (_name, thrown) => {
  reportError(thrown);
  expect(logged).not.toHaveBeenCalled();
});

it.each([
  [error('SMTP timeout'), []],
  [error('undefined', inCore, inUserPackage), ['my-notes']],
  [error('undefined', inComposer), ['composer']],
  [undefined, []],
])('reports %s with the packages that it passed through: %j', (thrown, pluginIds) => {
  reportError(thrown, { line: 3 } as object);
  // The caller's own fields stay beside the added pluginIds, and even undefined is passed on as it
  // was thrown.
  expect(logged).toHaveBeenCalledExactlyOnceWith(thrown, { line: 3, pluginIds });
});
