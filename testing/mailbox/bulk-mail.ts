/*
 * Turns publishers, shops and notices into finished letters to the owner of the mailbox, without
 * keeping any state between calls. The random choices, the latest date, the recipient and the
 * message ids come from the occasion passed in, while wording and colours come from the entry
 * being rendered. Newsletters and receipts build an HTML page out of table rows and write a
 * plain-text version from the same data; notices have text only, and perhaps an attachment. One
 * call gives one letter, except that an order may give two.
 */
import { attachment } from './attachments';
import { pdf } from './documents';
import type { FiledLetter, Occasion } from './letters';
import { dayAndMonth } from './local-time';
import { escapeHtml } from './mail-programs';
import type { Person } from './people';
import type { Newsletter } from './texts/newsletters';
import type { Notice } from './texts/notices';
import type { Shop } from './texts/shops';

/**
 * Takes only name and email, so a whole shop or newsletter can be passed in; the other fields that
 * a Person needs are fixed.
 */
export const sender = ({ name, email }: { name: string; email: string }): Person => ({
  name,
  email,
  language: 'en',
  program: 'webmail',
});

const domainOf = (email: string) => email.split('@')[1]!;

/** A page as such mails are built: tables in tables, styles in every cell. */
const page = (colour: string, preview: string, content: string) =>
  `<!DOCTYPE html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<style>html, body { height: 100% !important; }
@media (max-width: 600px) { .column { display: block !important; width: 100% !important; } img { height: auto !important; } }
a:hover { text-decoration: underline !important; }</style></head>
<body style="margin:0;padding:0;background-color:#f2f1ed;">
<div style="display:none;max-height:0;overflow:hidden;">${preview}</div>
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" border="0" bgcolor="#f2f1ed"><tr><td align="center" style="padding:24px 8px;">
<table role="presentation" width="600" cellpadding="0" cellspacing="0" border="0" bgcolor="#ffffff" style="width:600px;max-width:100%;border-top:6px solid ${colour};font-family:Georgia,'Times New Roman',serif;color:#2b2b2b;">
${content}
</table></td></tr></table></body></html>
`;

/**
 * The given style comes after the padding, so a padding in it would win; an empty style leaves
 * just the padding.
 */
const row = (style: string, content: string) =>
  `<tr><td style="padding:16px 32px;${style}">${content}</td></tr>`;

/**
 * Needs at least one story, since the first one supplies the subject, the preview and the lead.
 * Passing `pictures` moves the cover and story images elsewhere, but the counting pixel at the end
 * stays on the sender's own domain.
 */
export function newsletter(
  by: Newsletter,
  occasion: Occasion,
  pictures = `https://images.${domainOf(by.email)}`,
): FiledLetter {
  const { random, end, owner } = occasion;
  const stories = random.shuffled(by.stories).slice(0, random.between(2, 4));
  const host = domainOf(by.email);
  // Ties the links, pictures and unsubscribe addresses of one letter together.
  const issue = random.hex(8);
  const unsubscribe = `https://${host}/unsubscribe/${issue}`;
  // Appending "22" to the colour makes it about 13% opaque, "#336699" becoming "#33669922", so the
  // colour has to be written with six hex digits. The tint fills the space while the picture is
  // not loaded.
  const picture = (name: string, title: string) =>
    `<img src="${pictures}/${issue}/${name}.png" width="180" height="120" alt="${title}" ` +
    `style="display:block;width:180px;max-width:100%;background-color:${by.colour}22;border:0;">`;
  // Escaped copies for the page only; the subject and the plain text use the raw `stories`. The
  // index counts from the lead story, which is 0, so the second story links to "-1" and, through
  // `i + 1` below, shows "story-1" as well.
  const [first, ...others] = stories.map(([title, text], i) => ({
    title: escapeHtml(title),
    text: escapeHtml(text),
    link: `<a href="https://${host}/read/${issue}-${i}?from=letter" style="color:${by.colour};font-weight:bold;text-decoration:none;">${by.more}</a>`,
  }));
  // The lead story has the cover above it and no picture of its own. Cells of class "column" are
  // stacked on narrow screens by the media rule in `page`.
  const html = page(
    by.colour,
    first!.text,
    [
      row(`font-size:13px;color:#777777;`, `${escapeHtml(by.name)} &middot; ${dayAndMonth(end)}`),
      `<tr><td background="${pictures}/${issue}/cover.png" bgcolor="${by.colour}" height="260" valign="bottom" style="background-size:cover;padding:16px 32px;font-size:26px;line-height:32px;color:#ffffff;">${by.greeting}</td></tr>`,
      row(
        '',
        `<h2 style="margin:8px 0;font-size:21px;">${first!.title}</h2><p style="margin:0 0 12px;font-size:16px;line-height:25px;">${first!.text}</p>${first!.link}`,
      ),
      ...others.map((story, i) =>
        row(
          'border-top:1px solid #e5e2da;',
          `<table role="presentation" width="100%" cellpadding="0" cellspacing="0" border="0"><tr>
<td class="column" width="180" valign="top" style="padding-right:20px;">${picture(`story-${i + 1}`, story.title)}</td>
<td class="column" valign="top"><h3 style="margin:0 0 6px;font-size:17px;">${story.title}</h3><p style="margin:0 0 8px;font-size:15px;line-height:22px;">${story.text}</p>${story.link}</td>
</tr></table>`,
        ),
      ),
      row(
        'font-size:12px;color:#888888;text-align:center;border-top:1px solid #e5e2da;',
        `You get this letter because ${owner.email} is on our list.<br><a href="${unsubscribe}" style="color:#888888;">${by.unsubscribe}</a>` +
          `<img src="https://count.${host}/open/${issue}.gif" width="1" height="1" alt="">`,
      ),
    ].join('\n'),
  );
  const text = stories.map(([title, text]) => `${title.toUpperCase()}\n\n${text}`).join('\n\n\n');
  // The header, the page and the text all carry the same unsubscribe link. One-click unsubscribing
  // needs that https address in List-Unsubscribe beside the Post header.
  return {
    from: sender(by),
    to: [owner],
    subject: stories[0]![0],
    date: end,
    messageId: occasion.messageId(by),
    headers: {
      'List-Unsubscribe': `<${unsubscribe}>, <mailto:leave-${issue}@${host}>`,
      'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
      Precedence: 'bulk',
    },
    text: `${text}\n\n\n${by.unsubscribe}: ${unsubscribe}`,
    html,
    kind: 'newsletter',
  };
}

/**
 * Rounds only for display, which also hides floating-point remainders: 0.1 + 0.2 is shown as
 * €0.30.
 */
const money = (amount: number) => `€${amount.toFixed(2)}`;

/** What a shop writes after an order: a confirmation, and sometimes that the parcel has left. */
export function receipt(shop: Shop, occasion: Occasion): FiledLetter[] {
  const { random, end, owner } = occasion;
  const order = `${random.between(10_000, 99_999)}`;
  // Shuffling before slicing means that no entry of the shop's list is picked twice; a larger
  // quantity is expressed by `count`.
  const items = random
    .shuffled(shop.items)
    .slice(0, random.between(1, 3))
    .map(([name, price]) => ({ name, price, count: random.chance(0.8) ? 1 : 2 }));
  // Two at 10 and one at 5.5 make 25.5, shown as €25.50.
  const total = items.reduce((sum, { price, count }) => sum + price * count, 0);
  const rows = items.map(
    ({ name, price, count }) =>
      `<tr><td style="padding:8px 0;border-bottom:1px solid #eeeeee;">${count} &times; ${escapeHtml(name)}</td>` +
      `<td align="right" style="border-bottom:1px solid #eeeeee;">${money(price * count)}</td></tr>`,
  );
  const table =
    `<table role="presentation" width="100%" cellpadding="0" cellspacing="0" border="0" style="font-size:15px;">${rows.join('')}` +
    `<tr><td style="padding:12px 0;"><b>Total</b></td><td align="right"><b>${money(total)}</b></td></tr></table>`;
  // The same items as in `rows`, but unescaped, because they go into the plain text and the PDF.
  const lines = items.map(
    ({ name, price, count }) => `${count} x ${name}: ${money(price * count)}`,
  );
  // Both mails of an order come from here and so agree on number, items and total, while each asks
  // for its own message id. The greeting goes into the text and the page unchanged, so it has to
  // read correctly in both.
  const letter = (subject: string, greeting: string, date: Date, files?: FiledLetter['files']) => ({
    from: sender(shop),
    to: [owner],
    subject,
    date,
    messageId: occasion.messageId(shop),
    text: `${greeting}\n\n${lines.join('\n')}\n\nTotal: ${money(total)}\n\n${shop.name}`,
    html: page(
      shop.colour,
      greeting,
      row(`font-size:22px;color:${shop.colour};`, escapeHtml(shop.name)) +
        row('font-size:16px;line-height:24px;', greeting) +
        row('', table) +
        row(
          'font-size:12px;color:#888888;',
          `Order ${order} &middot; Questions? Just answer this mail.`,
        ),
    ),
    files,
    kind: 'receipt' as const,
  });
  const invoice = {
    name: `Invoice ${order}.pdf`,
    type: 'application/pdf',
    content: pdf(`${shop.name}: invoice ${order}`, [...lines, '', `Total: ${money(total)}`]),
  };
  // 20 to 50 hours before the end, in milliseconds. With 30 hours and an end on Friday at 12:00,
  // the order dates from Thursday at 06:00.
  const ordered = new Date(end.getTime() - random.between(20, 50) * 3_600_000);
  const sent = random.chance(0.6);
  // Oldest first, and the last letter is always dated `end`: the confirmation moves back to
  // `ordered` only when a shipping mail follows it. Only the confirmation carries the invoice.
  return [
    letter(
      `Your order ${order}`,
      `Thank you, Nora! We are packing your order.`,
      sent ? ordered : end,
      [invoice],
    ),
    ...(sent
      ? [letter(`On its way: order ${order}`, 'Your parcel has just left our house.', end)]
      : []),
  ];
}

/**
 * Notices and junk are built alike and differ only in the `kind` that the caller files them under.
 */
export function notice(
  by: Omit<Notice, 'life'>,
  occasion: Occasion,
  kind: 'notice' | 'junk',
): FiledLetter {
  // Filled in once and used for both the sender and the message id, so the two agree.
  const email = occasion.say(by.email);
  const text = occasion.say(by.text);
  // A file name must end in png, pdf, csv or txt, or `attachment` throws. The finished text is
  // passed along, and a PDF or txt file repeats it.
  return {
    from: sender({ name: by.name, email }),
    to: [occasion.owner],
    subject: occasion.say(by.subject),
    date: occasion.end,
    messageId: occasion.messageId({ email }),
    headers: { 'Auto-Submitted': 'auto-generated' },
    text,
    files: by.file ? [attachment(occasion.say(by.file), text, occasion)] : [],
    kind,
  };
}
