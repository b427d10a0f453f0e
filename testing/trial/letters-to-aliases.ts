import { sender } from '../mailbox/bulk-mail';
import type { Letter } from '../mailbox/mime';
import { circles, type Person } from '../mailbox/people';

/** What comes to Nora's other addresses, or only seems to come from herself. */
export function lettersToAliases(nora: Person, now: Date): Letter[] {
  const at = (hours: number) => new Date(now.getTime() - hours * 3_600_000);
  const [singer] = circles.friend as [Person];
  const [customer] = circles.neighbour as [Person];
  return [
    {
      from: sender({ name: 'Harbour Books', email: 'orders@harbourbooks.example' }),
      to: [sender({ name: 'Nora Lind', email: 'shop+books@lind.example' })],
      ...{ subject: 'Your order has left', date: at(13), messageId: 'order@harbourbooks.example' },
      text: 'Two books are on their way to you.',
    },
    {
      // Only the mail server tells for whom it came.
      ...{ from: singer, to: [sender({ name: 'Choir', email: 'members@choir.example' })] },
      ...{ subject: 'Who brings the cake?', date: at(14), messageId: 'cake@choir.example' },
      text: 'Two of us are away on Thursday.',
      headers: {
        'List-Id': 'Choir <members.choir.example>',
        'X-Original-To': 'choir@lind.example',
      },
    },
    {
      // Web forms write from the site's own address, and to it.
      ...{ from: nora, to: [nora], subject: 'Inquiry from your web site', date: at(15) },
      ...{ messageId: 'inquiry@example.org', text: 'Do you plan small gardens, too?' },
      headers: { 'Reply-To': `${customer.name} <${customer.email}>` },
    },
  ];
}
