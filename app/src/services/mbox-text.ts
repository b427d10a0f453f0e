/** How messages stand in an mbox file: one after the other, each below a line that begins "From ". */

const UNKNOWN_SENDER = 'MAILER-DAEMON';
const DAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/** Of a header line. To look for an address in a much longer one could take minutes. */
const LONGEST_VALUE = 2000;
const IN_BRACKETS = /<([^<>\s]+@[^<>\s]+)>/;
const BARE = /[^\s<>,;:"'()]+@[^\s<>,;:"'()]+/;

export function mboxFromLine(sender: string, date: Date): string {
  const day = String(date.getUTCDate()).padStart(2);
  const time = date.toISOString().slice(11, 19);
  const month = MONTHS[date.getUTCMonth()];
  return `From ${sender} ${DAYS[date.getUTCDay()]} ${month} ${day} ${time} ${date.getUTCFullYear()}\n`;
}

/** The address that the message came from, as the mail servers saw it if they say so. */
export function senderFromEml(raw: string): string {
  const head = raw.replaceAll('\r\n', '\n').split('\n\n', 1)[0]!;
  const lines = head.replace(/\n[ \t]+/g, ' ').split('\n');
  for (const name of ['return-path:', 'from:']) {
    const line = lines.find(each => each.toLowerCase().startsWith(name));
    const value = line?.slice(name.length, LONGEST_VALUE) ?? '';
    const address = IN_BRACKETS.exec(value)?.[1] ?? BARE.exec(value)?.[0];
    if (address) return address.replace(/[\0-\x1f\x7f]/g, '');
  }
  return UNKNOWN_SENDER;
}

/** Lines that would look like the beginning of the next message get a ">" more. */
export function transformEmlToMbox(raw: string): string {
  const text = raw.replaceAll('\r\n', '\n').replace(/(^|\n)(>*From )/g, '$1>$2');
  return text.endsWith('\n') ? text : `${text}\n`;
}
