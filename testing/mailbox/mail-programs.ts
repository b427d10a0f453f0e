/*
 * Imitates how five kinds of mail program compose a message and quote the one it answers. `write`
 * adds the signature, cuts a quotation that has grown too long and hands over to the style of the
 * sender's program. The styles share the helpers below for attribution lines, quoting, escaping
 * and wrapping. Since a result becomes part of the next `Earlier`, quotations nest from answer to
 * answer, in text and HTML alike.
 */
import { longDate, shortDate, time } from './local-time';
import type { Language, Person } from './people';

/** The ways in which mail programs write a message and quote the one before. */
export type MailProgram = 'webmail' | 'phone' | 'office' | 'desktop' | 'plain';

/** A body as it is sent. */
export interface Written {
  readonly text: string;
  /** Absent when the program writes plain text only. */
  readonly html?: string;
}

/** A message that can be answered. */
export interface Earlier extends Written {
  readonly from: Person;
  readonly to: readonly Person[];
  readonly subject: string;
  readonly date: Date;
  /** Only what its sender typed. */
  readonly own: string;
}

/** Beyond this, people delete what stands below before they answer. */
const LONGEST_QUOTE = 12_000;

/**
 * The sender's program and language shape everything around the quotation, whichever program wrote
 * the answered message.
 */
export function write(own: string, from: Person, answered?: Earlier): Written {
  const text = from.signature ? `${own}\n\n${delimiters[from.program]}${from.signature}` : own;
  // The plain text is measured, with all the quotations inside it. Beyond the limit both bodies
  // shrink to what the last sender typed, so the thread starts growing anew from there; sender,
  // date and subject stay for the attribution.
  const quoted =
    answered && answered.text.length > LONGEST_QUOTE
      ? { ...answered, ...shortened(answered) }
      : answered;
  return styles[from.program](text, from, quoted);
}

/**
 * Gives HTML even for a message that had none. It has no body tag, so `htmlOf` takes it whole.
 */
const shortened = ({ own }: Earlier): Written => ({ text: own, html: paragraphs(own) });

/**
 * Mail programs recognise a signature by "-- " on a line of its own; the space at the end is part
 * of the mark.
 */
const delimiters: Readonly<Record<MailProgram, string>> = {
  webmail: '-- \n',
  desktop: '-- \n',
  plain: '-- \n',
  phone: '',
  office: '',
};

type Style = (text: string, from: Person, answered: Earlier | undefined) => Written;

const styles: Readonly<Record<MailProgram, Style>> = {
  webmail(text, { language }, answered) {
    const direction = directionOf(language);
    const html = `<div dir="${direction}">${lines(text)}</div>`;
    if (!answered) return { text, html: `${html}\r\n` };
    const { from, date } = answered;
    const address = `&lt;<a href="mailto:${from.email}">${from.email}</a>&gt;`;
    const introduction = attribution(answered, language);
    // An address of "@" serves as a placeholder: once escaped it reads `&lt;@&gt;`, which is then
    // replaced by the link. A link put in before escaping would show up as markup.
    const htmlIntroduction = escapeHtml(
      attribution({ from: { ...from, email: '@' }, date }, language),
    );
    return {
      text: `${text}\n\n${introduction}\n\n${quote(answered.text)}`,
      html:
        `${html}<br><div class="gmail_quote gmail_quote_container"><div dir="${direction}" class="gmail_attr">` +
        `${htmlIntroduction.replace('&lt;@&gt;', address)}<br></div>` +
        '<blockquote class="gmail_quote" style="margin:0px 0px 0px 0.8ex;border-left:1px solid ' +
        `rgb(204,204,204);padding-left:1ex">${htmlOf(answered)}</blockquote></div>\r\n`,
    };
  },

  phone(text, { language }, answered) {
    const sentFrom = phoneFooters[language];
    // Left open on purpose: both returns below close body and html themselves.
    const start =
      '<html><head><meta http-equiv="content-type" content="text/html; charset=utf-8"></head>' +
      `<body dir="auto">${lines(text)}<br id="lineBreakAtBeginningOfSignature"><div dir="ltr">${sentFrom}</div>`;
    if (!answered) return { text: `${text}\n\n${sentFrom}`, html: `${start}</body></html>` };
    // The introduction belongs to the quotation here, so it gets its ">" by hand, while `quote`
    // marks the text below it.
    const introduction = attribution(answered, language);
    return {
      text: `${text}\n\n${sentFrom}\n\n> ${introduction}\n> \n${quote(answered.text)}`,
      html:
        `${start}<div dir="ltr"><br><blockquote type="cite">${escapeHtml(introduction)}<br><br></blockquote>` +
        `</div><blockquote type="cite"><div dir="ltr">${htmlOf(answered)}</div></blockquote></body></html>`,
    };
  },

  office(text, { language }, answered) {
    const font = 'font-size:11.0pt;font-family:&quot;Calibri&quot;,sans-serif';
    // Each line becomes a paragraph of its own. An empty one needs the `&nbsp;` to keep its
    // height, and a line starting with "- " is put into a table with a single cell.
    const own = text
      .split('\n')
      .map(line => {
        const content = `<p class="MsoNormal"><span style="${font}">${marked(line) || '&nbsp;'}</span></p>`;
        return line.startsWith('- ') ? tableOf(content) : content;
      })
      .join('\r\n');
    const page = (content: string) =>
      '<html><head><meta http-equiv="Content-Type" content="text/html; charset=utf-8"><style><!--\r\n' +
      'p.MsoNormal, li.MsoNormal, div.MsoNormal {margin:0cm; font-size:11.0pt; font-family:"Calibri",sans-serif;}\r\n' +
      '--></style></head><body lang="EN-GB" link="#0563C1" vlink="#954F72"><div class="WordSection1">\r\n' +
      `${content}\r\n</div></body></html>`;
    if (!answered) return { text, html: page(own) };
    // Languages without labels fall back to the English ones, though the date keeps the writer's
    // language.
    const labels = officeLabels[language] ?? officeLabels.en!;
    // Must stay in the order of the labels after the separator: sender, date, recipients, subject.
    const values = [
      `${answered.from.name} <${answered.from.email}>`,
      `${longDate(answered.date, language)} ${time(answered.date, language)}`,
      answered.to.map(person => person.name).join('; '),
      answered.subject,
    ];
    const [separator, ...names] = labels;
    const header = names.map((name, i) => `${name} ${values[i]}`).join('\n');
    const htmlHeader = names
      .map((name, i) => `<b>${name}</b> ${escapeHtml(values[i]!)}`)
      .join('<br>\r\n');
    // The earlier text follows without any ">", so only the separator and the header show where it
    // begins.
    return {
      text: `${text}\n\n-----${separator}-----\n${header}\n\n${answered.text}`,
      html: page(
        `${own}\r\n<div><div style="border:none;border-top:solid #E1E1E1 1.0pt;padding:3.0pt 0cm 0cm 0cm">` +
          `<p class="MsoNormal">${htmlHeader}</p></div></div><p class="MsoNormal">&nbsp;</p>${htmlOf(answered)}`,
      ),
    };
  },

  desktop(text, { language }, answered) {
    const page = (content: string) =>
      '<!DOCTYPE html>\r\n<html>\r\n  <head>\r\n    <meta http-equiv="Content-Type" content="text/html; charset=UTF-8">\r\n' +
      `  </head>\r\n  <body>\r\n${content}\r\n  </body>\r\n</html>\r\n`;
    // Just the text is wrapped; in HTML the breaking is left to the reader's window.
    if (!answered) return { text: wrap(text), html: page(paragraphs(text)) };
    const introduction = attribution(answered, language);
    return {
      // This one answers below the quotation.
      text: `${introduction}\n${quote(answered.text)}\n\n${wrap(text)}`,
      html: page(
        `<div class="moz-cite-prefix">${escapeHtml(introduction)}<br></div>\r\n` +
          `<blockquote type="cite">\r\n${htmlOf(answered)}\r\n</blockquote>\r\n${paragraphs(text)}`,
      ),
    };
  },

  plain(text, { language }, answered) {
    // Without `html` the message counts as plain text only, and a later HTML answer quotes it
    // inside `<pre>`. Quoted lines aren't wrapped again, so a line of 72 characters grows to 74
    // behind its "> ".
    if (!answered) return { text: wrap(text) };
    return { text: `${wrap(text)}\n\n${attribution(answered, language)}\n${quote(answered.text)}` };
  },
};

/** Office programs give figures their own name for black, and people mark there in yellow what is to be answered. */
const marked = (line: string) =>
  escapeHtml(line)
    .replace(/[^.!?]+\?/g, '<span style="background:yellow;mso-highlight:yellow">$&</span>')
    .replace(/\d[\d.:,]*\d/g, '<span style="color:windowtext">$&</span>');

const tableOf = (content: string) =>
  '<table class="MsoTableGrid" border="1" cellspacing="0" cellpadding="0" style="border-collapse:collapse;border:none"><tr>' +
  `<td valign="top" style="border:solid windowtext 1.0pt;padding:0cm 5.4pt 0cm 5.4pt">${content}</td></tr></table>`;

/** The line above a quotation, as programs in these languages write it. */
function attribution({ from, date }: Pick<Earlier, 'from' | 'date'>, language: Language): string {
  const day = shortDate(date, language);
  const at = time(date, language);
  const sender = `${from.name} <${from.email}>`;
  // There is no default: the cases are the same eight languages that `phoneFooters` has to list,
  // and a new language needs an entry in both.
  switch (language) {
    case 'en':
      return `On ${day} at ${at} ${sender} wrote:`;
    case 'de':
      return `Am ${day} um ${at} Uhr schrieb ${sender}:`;
    case 'fr':
      return `Le ${day} à ${at}, ${sender} a écrit :`;
    case 'es':
      return `El ${day} a las ${at}, ${sender} escribió:`;
    case 'he':
      return `בתאריך ${day} ב-${at} מאת ${sender}:`;
    case 'ar':
      return `في ${day} في ${at}، كتب ${sender}:`;
    case 'ja':
      return `${day} ${at} ${sender}:`;
    case 'zh':
      return `${sender} 于${day} ${at}写道：`;
  }
}

const phoneFooters: Readonly<Record<Language, string>> = {
  en: 'Sent from my phone',
  de: 'Von meinem Telefon gesendet',
  fr: 'Envoyé de mon téléphone',
  es: 'Enviado desde mi móvil',
  he: 'נשלח מהטלפון שלי',
  ar: 'أُرسلت من هاتفي',
  ja: 'スマートフォンから送信',
  zh: '发自我的手机',
};

const officeLabels: Partial<Record<Language, readonly string[]>> = {
  en: ['Original Message', 'From:', 'Sent:', 'To:', 'Subject:'],
  de: ['Ursprüngliche Nachricht', 'Von:', 'Gesendet:', 'An:', 'Betreff:'],
  fr: ["Message d'origine", 'De :', 'Envoyé :', 'À :', 'Objet :'],
};

export const directionOf = (language: Language) =>
  language === 'he' || language === 'ar' ? 'rtl' : 'ltr';

/** Each line behind a ">"; deeper quotations get one more, without another space. */
const quote = (text: string) =>
  text
    .trimEnd()
    .split('\n')
    .map(line => (line.startsWith('>') ? `>${line}` : `> ${line}`))
    .join('\n');

/** The body of a message that came as HTML or plain text, without its page around. */
function htmlOf({ html, text }: Written): string {
  // Text from a plain program keeps its line breaks and ">" marks this way.
  if (html === undefined) return `<pre>${escapeHtml(text)}</pre>`;
  // Webmail writes no body tag, so its HTML is taken as it is. From the others just the inside of
  // the body is kept, so an answer never holds a page within a page.
  const start = html.indexOf('<body');
  if (start < 0) return html.trimEnd();
  return html.slice(html.indexOf('>', start) + 1, html.lastIndexOf('</body>')).trim();
}

/**
 * Escaping comes first; the other way round, the `<br>` tags would be escaped as well.
 */
const lines = (text: string) => escapeHtml(text).replaceAll('\n', '<br>');

/**
 * An empty line separates paragraphs, and a single line break within one becomes `<br>`.
 */
const paragraphs = (text: string) =>
  text
    .split('\n\n')
    .map(paragraph => `    <p>${lines(paragraph)}</p>`)
    .join('\r\n');

const WIDTH = 72;

/** Breaks long lines as a typewriter would. Scripts without spaces stay as they are. */
function wrap(text: string): string {
  // The 73 is `WIDTH` + 1 and must change with it: lines that already fit are left untouched,
  // including any run of spaces in them.
  return text.replace(/[^\n]{73,}/g, line => {
    let result = '';
    let width = 0;
    for (const word of line.split(' ')) {
      // On the first line `width` includes the space to come. After a word of 60 characters it is
      // 61: a word of 10 makes 71 and stays, one of 11 makes 72 and moves down. While `width` is 0
      // nothing is broken, so a single overlong word, such as a link, stays whole.
      if (width && width + word.length >= WIDTH) {
        result += `\n${word}`;
        width = word.length;
      } else {
        result += width ? ` ${word}` : word;
        width += word.length + 1;
      }
    }
    return result;
  });
}

/**
 * The ampersand must go first, or the "&" of a fresh `&lt;` would be escaped again. Quotes are
 * covered too, which makes the result fit for attribute values in double quotes.
 */
export const escapeHtml = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
