/**
 * Marks on messages, by which all who carry out a person's mail rules tell each other what has been done: the
 * person's computers, and the scripts on their mail servers.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { MailRule } from '../mail-rules/mail-rule';

const MEETS = 'quenby-meets-';

/** What is claimed before a message is forwarded: other rules may forward it to other people. */
export function forwardMatter(addresses: readonly string[]): string {
  const recipients = addresses.map(address => address.trim().toLowerCase()).sort();
  return `forwards-${shortHash(recipients.join())}`;
}

/** On what the mail server has forwarded itself. */
export function serverForwardKeyword(address: string): string {
  return `quenby-${forwardMatter([address])}-server`;
}

/**
 * On messages that meet the conditions of a rule, where only the mail server can find that out. With other
 * conditions the rule does not hold for them any more.
 */
export function meetsRuleKeyword({
  id,
  conditionMode,
  conditions,
}: Pick<MailRule, 'id' | 'conditionMode' | 'conditions'>): string {
  const asked = conditions.map(({ templateKey, field, comparatorKey, value }) => {
    return [templateKey, field, comparatorKey, value];
  });
  return MEETS + shortHash(JSON.stringify([id, conditionMode, asked]));
}

export function rulesMetBy(keywords: Iterable<string>): string[] {
  return [...keywords].filter(keyword => keyword.startsWith(MEETS));
}

function shortHash(text: string): string {
  return bytesToHex(sha256(utf8ToBytes(text))).slice(0, 8);
}
