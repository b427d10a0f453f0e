/*
 * Checks how command lines become launch options, links and files, and which arguments a successor
 * gets. Parsing can print, end the process or change PATH, so these tests replace the functions or
 * the variable concerned and put them back afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { BuildManifest } from './build-manifest';
import { argumentsForSuccessor, parseCommandLine, withPathsIn } from './launch-options';

const developerBuild = { version: '1.2.0', commitHash: 'abc1234', isDeveloperBuild: true };

/**
 * The parser skips the first two entries, the runtime and the script.
 */
const parse = (args: readonly string[], manifest: BuildManifest = developerBuild) =>
  parseCommandLine(['node', '/opt/quenby/main.js', ...args], '/opt/quenby', manifest);

afterEach(() => vi.restoreAllMocks());

it.each([
  // arguments, links, files
  [['mailto:ann@example.com'], ['mailto:ann@example.com'], []],
  [['./a.txt', '/tmp/b.pdf'], [], ['./a.txt', '/tmp/b.pdf']],
  [['notes.txt', '42', '-x', '?x/y', 'Mailto:ann'], [], []],
  [['--enable-crashpad', '/home/u/file.txt'], [], ['/home/u/file.txt']],
  [['-b', '/home/u/file.txt', '--safe'], [], ['/home/u/file.txt']],
  [['--unknown', '/its/value', './a.txt'], [], ['./a.txt']],
  [['--unknown=5', './a.txt'], [], ['./a.txt']],
  [['/tmp/squirrel-x', './its-value', './a.txt'], [], ['./a.txt']],
  [['/opt/quenby', 'quenby://open-inbox'], ['quenby://open-inbox'], []],
])('%j opens the links %j and the files %j', (args, urlsToOpen, pathsToOpen) => {
  // -b is a known switch, so the path after it is a file, while the one after --unknown is taken
  // for its value. Only --unknown=5 brings its own value and leaves the next argument alone. An
  // argument with squirrel in it takes the next one with it, and the resource path itself is never
  // opened.
  expect(parse(args)).toMatchObject({ urlsToOpen, pathsToOpen });
});

it('reads options, and knows development mode in developer builds only', () => {
  const args = ['--dev', '-b', '--safe', '-c', 'mine'];
  const flags = { background: true, safeMode: true, configDirPath: 'mine' };
  expect(parse(args)).toMatchObject({ ...flags, devMode: true, version: '1.2.0-abc1234' });
  const packaged = { ...developerBuild, isDeveloperBuild: false };
  expect(parse(args, packaged)).toMatchObject({ ...flags, devMode: false });
  // Without a value the option is not a string, so the key is left out altogether.
  expect(parse(['--config-dir-path'])).not.toHaveProperty('configDirPath');
});

it('takes paths as they were meant where they were written', () => {
  const { pathsToOpen } = withPathsIn(parse(['./a.txt', '/tmp/b.pdf']), '/home/ann');
  expect(pathsToOpen).toEqual(['/home/ann/a.txt', '/tmp/b.pdf']);
});

it.each([
  [['--version'], /^1\.2\.0-abc1234\n$/],
  [['-v', '--help'], /^Quenby\n\nUsage: quenby \[options\]/],
])('answers %j and ends', (args, answer) => {
  const write = vi.spyOn(process.stdout, 'write').mockReturnValue(true);
  // Has to throw, as the real exit never returns: otherwise parsing would go on, and the second
  // case would print the version after the usage text.
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => {
    throw new Error('ended');
  });
  expect(() => parse(args)).toThrow('ended');
  expect(exit).toHaveBeenCalledWith(0);
  expect(write.mock.calls.map(([text]) => text).join('')).toMatch(answer);
});

it('starts again in sight, without what has been opened', () => {
  const args = [
    '--background',
    '-c',
    '/home/ann/mail',
    'mailto:ben@a.b',
    './a.txt',
    '-b',
    '--safe',
  ];
  // The folder after -c stays because it is the value of a known option, not something to open.
  expect(argumentsForSuccessor(args)).toEqual(['-c', '/home/ann/mail', '--safe']);
});

it('finds programs where the command line says', () => {
  // Stubbed first, so that unstubbing brings back the real PATH after parse has overwritten it.
  vi.stubEnv('PATH', '/bin');
  // This option is not among the declared ones; its value arrives by the rule for unknown options.
  parse(['--path-environment', '/home/ann/bin:/bin', './a.txt']);
  expect(process.env.PATH).toBe('/home/ann/bin:/bin');
  vi.unstubAllEnvs();
});
