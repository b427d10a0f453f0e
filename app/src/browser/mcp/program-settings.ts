import { existsSync } from 'node:fs';
import { mkdir, readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { isHash } from '../../flux/models/utils/plain-objects';
import { isLinux, isWindows } from '../../platform/current-platform';
import { atomicWriteFileSync } from '../atomic-write';
import type { McpAccess } from './assistant-programs';

/** Claude Desktop only starts programs. This one passes on what they say; the version is one that works. */
const REMOTE_PROXY = 'mcp-remote@0.18.3';

/** In the proxy's arguments in place of the token: every user of this computer can read those while it runs. */
const TOKEN_HEADER = 'Authorization:${QUENBY_TOKEN}';

const CODEX_TABLE = '[mcp_servers.quenby]';
/** The same headers in another spelling. Beside ours, Codex could no longer read any of its settings. */
const CODEX_HEADERS = '[mcp_servers.quenby.http_headers]';

export async function addToClaudeDesktop({ url, token }: McpAccess): Promise<boolean> {
  // A file in a folder that nobody reads would look like success.
  if (!existsSync(claudeDesktopFolder())) return false;
  await change(claudeDesktopFile(), text => {
    const settings: unknown = text === null ? {} : JSON.parse(text);
    const servers = isHash(settings) ? (settings.mcpServers ?? {}) : null;
    if (!isHash(settings) || !isHash(servers)) throw new Error('These are no settings');
    const quenby = {
      command: 'npx',
      args: [
        ...[REMOTE_PROXY, url, '--allow-http', '--transport', 'http-only'],
        ...['--header', TOKEN_HEADER],
      ],
      env: { QUENBY_TOKEN: `Bearer ${token}`, PATH: pathWithNode() },
    };
    return JSON.stringify({ ...settings, mcpServers: { ...servers, quenby } }, null, 2);
  });
  return true;
}

/** Only shells know where nvm has put Node, and a program from the menu is not started by one. */
function pathWithNode(): string {
  return [dirname(process.execPath), process.env.PATH].filter(Boolean).join(delimiter);
}

export async function addToCodex({ url, token }: McpAccess): Promise<boolean> {
  const home = (isWindows() && process.env.USERPROFILE) || homedir();
  const table = [
    CODEX_TABLE,
    `url = "${url}"`,
    `http_headers = { "Authorization" = "Bearer ${token}" }`,
  ].join('\n');
  await change(join(home, '.codex', 'config.toml'), text => {
    const given = text ?? '';
    const present = aroundTable(given, CODEX_HEADERS)?.join('') ?? given;
    const around = aroundTable(present, CODEX_TABLE);
    if (around) return around.join(`${table}\n\n`);
    const before = present.trimEnd();
    return `${before}${before && '\n\n'}${table}\n`;
  });
  return true;
}

/** What stands before a table and after it; null without such a table. */
function aroundTable(text: string, header: string): readonly [string, string] | null {
  const lines = text.split(/(?<=\n)/);
  const start = lines.findIndex(line => line.startsWith(header));
  if (start === -1) return null;
  const next = lines.findIndex((line, index) => index > start && line.startsWith('['));
  let end = next === -1 ? lines.length : next;
  // Remarks right above the next table belong to that one.
  while (next !== -1 && lines[end - 1]!.startsWith('#')) end -= 1;
  return [lines.slice(0, start).join(''), lines.slice(end).join('')];
}

function claudeDesktopFolder(): string {
  if (isWindows()) return join(process.env.APPDATA ?? homedir(), 'Claude');
  const settings = isLinux() ? ['.config'] : ['Library', 'Application Support'];
  return join(homedir(), ...settings, 'Claude');
}

const claudeDesktopFile = () => join(claudeDesktopFolder(), 'claude_desktop_config.json');

/**
 * Puts a changed text in the file's place in one step.
 *
 * @param edit gets null when there is no file yet, and throws for a text that it does not understand
 */
async function change(path: string, edit: (text: string | null) => string | null): Promise<void> {
  // Many keep such files elsewhere, and only a link to them here.
  const file = await realpath(path).catch(() => path);
  let changed: string | null;
  try {
    const present = await textOf(file);
    changed = edit(present);
    if (changed === null || changed === present) return;
  } catch (error) {
    throw new Error(`${path} could not be read, and was left as it is.`, { cause: error });
  }
  await mkdir(dirname(file), { recursive: true });
  const mode = await stat(file).then(
    facts => facts.mode & 0o777,
    () => 0o600,
  );
  atomicWriteFileSync(file, changed, mode);
}

/** Fails for what is no text: written back, it would be damaged. */
async function textOf(file: string): Promise<string | null> {
  if (!existsSync(file)) return null;
  return new TextDecoder('utf-8', { fatal: true }).decode(await readFile(file));
}
