/** Shows mail from the replica as the client does: its real lists in its real window. */
import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { loadExports } from './foundation';
import { lookUntil } from './verdict';

const STYLE_SHEET = 'app-styles-light.css';
/** Fewer mean that the sheet has not been read to its end. */
const ENOUGH_RULES = 50;

export function sheetRules(): readonly CSSRule[] {
  const sheet = [...document.styleSheets].find(({ href }) => href?.includes(STYLE_SHEET));
  try {
    return [...(sheet?.cssRules ?? [])];
  } catch {
    return []; // not there yet, or from another site
  }
}

/** Resolves with the number of its rules, after four seconds at the latest. */
export async function addStyleSheet(): Promise<number> {
  const link = document.createElement('link');
  Object.assign(link, { rel: 'stylesheet', href: `./${STYLE_SHEET}` });
  document.head.append(link);
  const count = () => sheetRules().length;
  return lookUntil(count, rules => rules >= ENOUGH_RULES, { every: 100, times: 40 });
}

/** For pages that prove the styles as well. */
export async function requireStyleSheet(): Promise<number> {
  const rules = await addStyleSheet();
  if (rules >= ENOUGH_RULES) return rules;
  throw new Error(`precompiled stylesheet did not parse (only ${rules} rules)`);
}

/** The features that read mail. Their modules read the environment when they load. */
export async function startMailPackages() {
  const exports = loadExports();
  const sidebar = await import('../../internal_packages/account-sidebar/lib/main');
  sidebar.activate();
  const threadList = await import('../../internal_packages/thread-list/lib/main');
  threadList.activate();
  const messageList = await import('../../internal_packages/message-list/lib/main');
  messageList.activate();
  return exports;
}

export async function showWorkspace(): Promise<HTMLElement> {
  const { SheetContainer } = await import('../../src/sheets/sheet-container');
  const host = document.createElement('quenby-workspace');
  host.id = 'sheet-container';
  // Lists draw only the rows that fit their height.
  const place = { display: 'block', position: 'absolute', inset: '0' };
  Object.assign(host.style, { ...place, width: '1200px', height: '760px' });
  document.body.append(host);
  createRoot(host).render(createElement(SheetContainer));
  return host;
}

/** The conversations in the list, once there are as many as expected, or none more have come for long. */
export async function listedThreads(goal: number, times = 30) {
  const { ThreadListStore } =
    await import('../../internal_packages/thread-list/lib/thread-list-store');
  const source = () => ThreadListStore.dataSource();
  const count = await lookUntil(
    () => source().count(),
    threads => threads >= goal,
    { every: 400, times },
  );
  const rows = Array.from({ length: count }, (_, index) => source().get(index));
  const subjects = rows.flatMap(row => (row && 'subject' in row ? [String(row.subject)] : []));
  return { count, subjects };
}

export const quoted = (texts: readonly string[]): string =>
  texts.map(text => `"${text}"`).join(', ');
