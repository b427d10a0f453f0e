/** Names the first of those who have written. */
export function formatSenderList(senders: readonly string[]): string {
  const [first = '', second, third] = senders;
  if (senders.length <= 1) return first;
  if (senders.length === 2) return `${first} and ${second}`;
  if (senders.length === 3) return `${first}, ${second}, and ${third}`;
  return `${first}, ${second}, and ${senders.length - 2} others`;
}
