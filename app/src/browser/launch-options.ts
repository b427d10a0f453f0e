import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import type { BuildManifest } from './build-manifest';

/** What a command line asks for: our own, or that of somebody who started the program again. */
export interface LaunchOptions {
  readonly version: string;
  readonly devMode: boolean;
  readonly background: boolean;
  readonly safeMode: boolean;
  /** As written, until the directory has been prepared. */
  readonly configDirPath?: string;
  readonly resourcePath: string;
  readonly urlsToOpen: readonly string[];
  /** Files to attach to a new message. */
  readonly pathsToOpen: readonly string[];
}

interface DeclaredOption {
  readonly type: 'boolean' | 'string';
  readonly short?: string;
  /** Options without one are not ours: desktops add them, and a file path may follow. */
  readonly description?: string;
}

const OPTIONS: Readonly<Record<string, DeclaredOption>> = {
  dev: { type: 'boolean', short: 'd', description: 'Run in development mode.' },
  safe: {
    type: 'boolean',
    description: 'Do not load packages from the settings `packages` or `dev/packages` folders.',
  },
  background: { type: 'boolean', short: 'b', description: 'Start Quenby in the background' },
  'config-dir-path': {
    type: 'string',
    short: 'c',
    description: 'Override the path to the Quenby configuration directory',
  },
  help: { type: 'boolean', short: 'h', description: 'Print this usage message.' },
  version: { type: 'boolean', short: 'v', description: 'Print the version.' },
  'enable-crashpad': { type: 'boolean' },
  'allow-file-access-from-files': { type: 'boolean' },
  'source-app-id': { type: 'boolean' },
};

/**
 * Reads a full argument list, beginning with the runtime and our script. `--help` and `--version`
 * answer and end the process; `--path-environment` replaces `PATH`.
 */
export function parseCommandLine(
  argv: readonly string[],
  resourcePath: string,
  manifest: BuildManifest,
): LaunchOptions {
  const version = `${manifest.version}-${manifest.commitHash}`;
  const { values, positionals } = readArguments(argv.slice(2));
  const configDirPath = values['config-dir-path'];
  if (values.help) answerAndExit(usageText());
  if (values.version) answerAndExit(`${version}\n`);
  if (values['path-environment']) process.env.PATH = String(values['path-environment']);

  return {
    version,
    devMode: manifest.isDeveloperBuild && values.dev === true,
    background: values.background === true,
    safeMode: values.safe === true,
    // Written last and without a folder, the option stands for nothing.
    ...(typeof configDirPath === 'string' && configDirPath && { configDirPath }),
    resourcePath,
    ...thingsToOpen(positionals, resourcePath),
  };
}

function readArguments(args: readonly string[]) {
  const { values, tokens } = parseArgs({
    args: [...args],
    options: OPTIONS,
    strict: false,
    allowPositionals: true,
    tokens: true,
  });
  const positionals: string[] = [];
  for (const [index, token] of tokens.entries()) {
    if (token.kind !== 'positional') continue;
    const before = tokens[index - 1];
    const isValue =
      before?.kind === 'option' && !(before.name in OPTIONS) && before.value === undefined;
    // An option that we don't know may well take a value.
    if (isValue) values[before.name] = token.value;
    else positionals.push(token.value);
  }
  return { values, positionals };
}

function thingsToOpen(args: readonly string[], resourcePath: string) {
  const urlsToOpen: string[] = [];
  const pathsToOpen: string[] = [];
  for (let index = 0; index < args.length; index++) {
    const arg = args[index]!;
    if (/executed-from|squirrel/.test(arg)) {
      index++; // an installer's argument and its value
    } else if (resolve(arg) === resourcePath) {
      continue;
    } else if (/^(mailto|quenby):/.test(arg)) {
      urlsToOpen.push(arg);
    } else if (/^[^-?]/.test(arg) && /[/\\]/.test(arg)) {
      pathsToOpen.push(arg);
    }
  }
  return { urlsToOpen, pathsToOpen };
}

/** For a start that takes our place: in sight of the person, who has opened the rest already. */
export function argumentsForSuccessor(args: readonly string[]): string[] {
  const { urlsToOpen, pathsToOpen } = thingsToOpen(readArguments(args).positionals, '');
  const dropped = ['--background', '-b', ...urlsToOpen, ...pathsToOpen];
  return args.filter(arg => !dropped.includes(arg));
}

/** Paths are meant in the directory of the process that was given them, not in ours. */
export function withPathsIn(options: LaunchOptions, workingDirectory: string): LaunchOptions {
  return {
    ...options,
    pathsToOpen: options.pathsToOpen.map(path => resolve(workingDirectory, path)),
  };
}

function answerAndExit(text: string): never {
  process.stdout.write(text);
  process.exit(0);
}

function usageText(): string {
  const rows = Object.entries(OPTIONS)
    .filter(([, { description }]) => description)
    .map(([name, { short, type, description }]) => {
      const names = `${short ? `-${short}, ` : '    '}--${name}${type === 'string' ? ' <path>' : ''}`;
      return `  ${names.padEnd(32)}${description}`;
    });
  return `Quenby

Usage: quenby [options] [recipient] [attachment]

Run Quenby: The open source extensible email client

\`quenby mailto:someone@example.com\` to compose an email to someone@example.com.
\`quenby ./attachment.txt\` to compose an email with a text file attached.
\`quenby --dev\` to run in development mode.

Options:
${rows.join('\n')}
`;
}
