import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { promisify } from 'node:util';
import { isWindows } from '../../platform/current-platform';
import type { McpAccess } from './assistant-programs';

const NAME = 'quenby-mcp';
const SCOPE = ['--scope', 'user'];
/** A shell that asks its user something would wait for ever. */
const LONGEST_RUN_MS = 30_000;

const run = (program: string, args: readonly string[]) =>
  promisify(execFile)(program, args, { timeout: LONGEST_RUN_MS });

/** Has the command line program note us, in place of what it knew before. */
export async function addToClaudeCode({ url, token }: McpAccess): Promise<boolean> {
  const claude = await findClaude();
  if (!claude) return false;
  await run(claude, ['mcp', 'remove', NAME, ...SCOPE]).catch(() => {}); // perhaps it was never there
  const header = `Authorization: Bearer ${token}`;
  const way = ['--transport', 'http', url, '--header', header];
  try {
    await run(claude, ['mcp', 'add', NAME, ...SCOPE, ...way]);
  } catch (error) {
    const { stderr, code } = error as { readonly stderr?: string; readonly code?: unknown };
    throw new Error(stderr?.trim() || `Claude Code ended with ${code}`);
  }
  return true;
}

/** Programs that are started from a menu don't know what the person's shell adds to the path. */
async function findClaude(): Promise<string | undefined> {
  try {
    if (isWindows()) {
      const { stdout } = await run('where', ['claude']);
      return stdout.split('\n')[0]!.trim() || undefined;
    }
    const shell = process.env.SHELL || '/bin/zsh';
    const { stdout } = await run(shell, ['-lic', 'command -v claude']);
    // What the person has their shell say at every start comes first.
    const lines = stdout.split('\n').map(line => line.trim());
    return lines.findLast(line => line.startsWith('/') && existsSync(line));
  } catch {
    return undefined;
  }
}
