/*
 * Reads and changes the filter scripts on a mail server, with one connection for each operation.
 * The exported functions hand their work to inSession, which logs in, passes on the session and
 * closes it afterwards. New text is checked by the server before it is stored, so a rejected
 * script leaves the stored ones as they were. What happens after publishing depends on which
 * script is active.
 */
import type { ServerScript, ServerScripts, SieveLogin } from '../../platform/managesieve';
import {
  includesQuenbyScript,
  QUENBY_SCRIPT_NAME,
  withQuenbyScript,
} from '../../sieve/quenby-script';
import { stripRainloopFilters } from '../../sieve/rainloop-filters';
import { ManageSieveSession } from './session';

export function fetchScripts(login: SieveLogin): Promise<ServerScripts> {
  return inSession(login, async (session, capabilities) => ({
    scripts: await scriptsWithBodies(session),
    capabilities,
  }));
}

export function publishQuenbyScript(login: SieveLogin, script: string): Promise<ServerScripts> {
  return inSession(login, async (session, capabilities) => {
    await session.checkScript(script).catch(explain('The server rejected the generated rules'));
    // Has to be stored first, because activating and including both refer to it by name.
    await session.putScript(QUENBY_SCRIPT_NAME, script);
    const listed = await session.listScripts();
    const active = listed.find(each => each.active);
    // Our script was stored a moment ago, so a list without it is incomplete and may hide an
    // active one.
    if (!active && !listed.some(({ name }) => name === QUENBY_SCRIPT_NAME)) {
      // The person's own script, such as their notice of absence, would be off from then on.
      throw new Error('The server does not list all its scripts at the moment');
    }
    if (!active) await session.setActive(QUENBY_SCRIPT_NAME);
    else if (active.name !== QUENBY_SCRIPT_NAME) await includeIn(active.name, session);
    return { scripts: await scriptsWithBodies(session), capabilities };
  });
}

/**
 * Gives the number of filters removed, and 0 when nothing was written.
 */
export function adoptStrip(login: SieveLogin, filterIds: readonly string[]): Promise<number> {
  return inSession(login, async session => {
    const active = (await session.listScripts()).find(each => each.active);
    if (!active || active.name === QUENBY_SCRIPT_NAME) return 0;
    const body = await session.getScript(active.name);
    const { script, removed } = stripRainloopFilters(body, filterIds);
    if (removed === 0 || script === body) return 0;
    await session
      .checkScript(script)
      .catch(explain('The stripped script was rejected; it was left untouched'));
    await session.putScript(active.name, script);
    return removed;
  });
}

/** Another program's script stays the active one, and keeps its text. */
async function includeIn(name: string, session: ManageSieveSession): Promise<void> {
  const body = await session.getScript(name);
  // An include finds our script by name, so publishing again needs no second one.
  if (includesQuenbyScript(body)) return;
  const extended = withQuenbyScript(body);
  await session
    .checkScript(extended)
    .catch(
      explain(
        `Could not wire the Quenby rules into the active script "${name}" — it was left untouched`,
      ),
    );
  await session.putScript(name, extended);
}

/** With the texts of the active script and of ours. */
async function scriptsWithBodies(session: ManageSieveSession): Promise<ServerScript[]> {
  const scripts: ServerScript[] = [];
  for (const script of await session.listScripts()) {
    const isRead = script.active || script.name === QUENBY_SCRIPT_NAME;
    scripts.push(isRead ? { ...script, body: await session.getScript(script.name) } : script);
  }
  return scripts;
}

async function inSession<Result>(
  { host, username, password, ...trust }: SieveLogin,
  work: (
    session: ManageSieveSession,
    capabilities: ServerScripts['capabilities'],
  ) => Promise<Result>,
): Promise<Result> {
  const session = new ManageSieveSession(host, trust);
  try {
    // Without this await, the connection would be closed before the work is done.
    return await work(session, await session.open(username, password));
  } finally {
    session.close();
  }
}

/**
 * Throws again, so the putScript that follows a failed check is not reached.
 */
const explain = (what: string) => (error: Error) => {
  throw new Error(`${what}: ${error.message}`, { cause: error });
};
