import type { ServerScript } from '../platform/managesieve';

/** The name of our script on the server. */
export const QUENBY_SCRIPT_NAME = 'quenby';

const INCLUDE = 'include :personal "quenby"';
/** Whoever has made a comment of the line has switched our script off. */
const HAS_INCLUDE = /^[^#\n]*include :personal "quenby"/m;
const CAN_INCLUDE = /^\s*require\b[^;]*"include"/im;

/** Whether this script also runs ours. */
export function includesQuenbyScript(script: string): boolean {
  return HAS_INCLUDE.test(script);
}

/** Another program's script, which also runs ours when it has done its own work. */
export function withQuenbyScript(script: string): string {
  const start = CAN_INCLUDE.test(script) ? '' : 'require ["include"];\r\n';
  const end = script.endsWith('\n') ? '' : '\r\n';
  return [
    `${start}${script}${end}`,
    '# Added by Quenby. Runs the rules managed in the Quenby app; safe to keep.',
    `${INCLUDE};`,
    '',
  ].join('\r\n');
}

/** The text of our script if the server runs it; null if it doesn't. */
export function runningQuenbyScript(scripts: readonly ServerScript[]): string | null {
  const active = scripts.find(script => script.active);
  const ours = scripts.find(script => script.name === QUENBY_SCRIPT_NAME);
  if (!active || ours?.body === undefined) return null;
  return active === ours || includesQuenbyScript(active.body ?? '') ? ours.body : null;
}

/** Servers may end lines in their own way. */
export function isSameScript(a: string | null, b: string | null): boolean {
  const normal = (script: string | null) => script?.replaceAll('\r\n', '\n').trimEnd();
  return normal(a) === normal(b);
}
