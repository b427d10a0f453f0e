/** Finds addresses in running text: of people, of places on the web, of telephones. */

/** Letters of the world's scripts that mail systems accept in addresses, besides the ASCII ones. */
const INTERNATIONAL_LETTERS = [
  '\\u00C0-\\u02AF',
  '\\u0300-\\u07FF',
  '\\u0900-\\u18AF',
  '\\u1900-\\u1A1F',
  '\\u1B00-\\u1B7F',
  '\\u1D00-\\u1FFF',
  '\\u20D0-\\u214F',
  '\\u2C00-\\u2DDF',
  '\\u2F00-\\u2FDF',
  '\\u2FF0-\\u2FFF',
  '\\u3040-\\u319F',
  '\\u31C0-\\uA4CF',
  '\\uA700-\\uA71F',
  '\\uA800-\\uA82F',
  '\\uA840-\\uA87F',
  '\\uAC00-\\uD7AF',
  '\\uF900-\\uFAFF',
].join('');

const LOCAL_PART = `[A-Za-z0-9.${INTERNATIONAL_LETTERS}\`!#$%&'*+\\-/=?^_{|}~]+`;
// Never a mixture: Japanese and Chinese go on behind "example.com" without a blank. The ranges also hold some signs,
// such as the Arabic comma.
const TOP_LEVEL_DOMAIN = [
  'xn--[A-Za-z0-9\\-]{1,59}',
  '[A-Za-z]{2,63}',
  `(?:(?=[\\p{L}\\p{M}])[${INTERNATIONAL_LETTERS}]){2,}`,
].join('|');
const MAIL_DOMAIN = `[A-Za-z0-9.${INTERNATIONAL_LETTERS}\\-]+\\.(?:${TOP_LEVEL_DOMAIN})`;

export interface EmailPatternOptions {
  /** The address begins the text or follows a blank, which then belongs to the match. */
  readonly requireStartOrWhitespace?: boolean;
  /** The address ends the text. */
  readonly matchTailOfString?: boolean;
}

/** Finds e-mail addresses; the first group is the address. */
export function emailRegex(options: EmailPatternOptions = {}): RegExp {
  const start = options.requireStartOrWhitespace ? '(?:^|\\s)' : '';
  const end = options.matchTailOfString ? '$' : '';
  return new RegExp(`${start}(${LOCAL_PART}@${MAIL_DOMAIN})${end}`, 'gu');
}

/** Finds telephone numbers. The aggressive way also takes digits in a row, and so finds more else. */
export function phoneRegex({ aggressive }: { readonly aggressive: boolean }): RegExp {
  const start = '(?:[+(]+|\\b)(?:\\d{1,3}[- ()]*)?';
  const extension = '(?: *x\\d+)?';
  return aggressive
    ? new RegExp(
        `${start}(?:\\d{2,4})?[- )]?\\d{2,4}[- )]?\\d{2,4}[- ]?\\d{3,4}[,#\\d]*${extension}`,
        'g',
      )
    : new RegExp(`${start}\\d{3}[- )]+\\d{3}[- ]+\\d{4}${extension}\\b`, 'g');
}

/** A domain name at the start of the text. */
export function domainRegex(): RegExp {
  const letter = `a-z${INTERNATIONAL_LETTERS}`;
  const label = `[${letter}0-9][${letter}0-9_\\-]+`;
  return new RegExp(`^(?!://)(?:[${letter}0-9_\\-]+\\.)*${label}\\.[a-z]{2,}`, 'i');
}

/** Without a scheme in front, only names with such an ending are taken for a place on the web. */
const COMMON_TOP_LEVEL_DOMAINS =
  'com|org|edu|gov|uk|net|ca|de|jp|fr|au|us|ru|ch|it|nl|se|no|es|mil|ly';

const SCHEME = '[a-z]{3,9}://';
const USER = '(?:[\\w\\-;:&=+$,]+@)?';
const DOMAIN_WITHOUT_ENDING = '(?:[a-z0-9_\\-]+\\.)*[a-z0-9][a-z0-9_\\-]+';
const IP_ADDRESS = '\\d{1,3}(?:\\.\\d{1,3}){3}';

const URL_HEAD = [
  `${SCHEME}${USER}(?:${DOMAIN_WITHOUT_ENDING}\\.[a-z]{2,11}|${IP_ADDRESS})`,
  `(?:${SCHEME})?${USER}(?:${DOMAIN_WITHOUT_ENDING}\\.(?:${COMMON_TOP_LEVEL_DOMAINS})|${IP_ADDRESS})`,
  'mailto:/*(?:\\w+\\.|[\\w\\-;:&=+$.,]+@)[a-z0-9.\\-]+',
].join('|');

// None of them ends with a full stop, a comma or a parenthesis: those belong to the sentence around.
// A pair of parentheses within belongs to the address, as in Wikipedia's.
const IN_PATH = '[+=~%/.\\w\\-@:!]|,(?![a-z]{3,9}://)';
const PARENTHESES = '\\([+=~%/.\\w\\-@:!,]*\\)';
const URL_PATH = `(?:(?:${IN_PATH}|${PARENTHESES})*(?:[+~%/\\w\\-:_]|[!,](?=\\?\\w)|${PARENTHESES}))?`;
const URL_QUERY = "(?:\\?[-+=&;:%@$()'*/~!.,\\w]*[-+=&;~%@\\w/])*";
const URL_FRAGMENT = "(?:#['$&()*+,;=.!/\\\\\\w%-?]*[/\\\\\\w])?";

/** Such as https://t.co/a. */
const URL_HEAD_WITH_SHORT_NAME = `${SCHEME}${USER}(?:[a-z0-9_\\-]+\\.)*[a-z0-9]\\.[a-z]{2,11}`;

export interface UrlPatternOptions {
  readonly matchStartOfString?: boolean;
  readonly matchTailOfString?: boolean;
  /** Also takes domains with a name of a single letter. */
  readonly matchShortNames?: boolean;
}

/** Finds web addresses. */
export function urlRegex(options: UrlPatternOptions = {}): RegExp {
  const start = options.matchStartOfString ? '^' : '';
  const end = options.matchTailOfString ? '$' : '';
  const head = options.matchShortNames ? `${URL_HEAD}|${URL_HEAD_WITH_SHORT_NAME}` : URL_HEAD;
  return new RegExp(`${start}(?:${head})${URL_PATH}${URL_QUERY}${URL_FRAGMENT}${end}`, 'gi');
}

/** The whole text is an address of four numbers. */
export const ipAddressRegex = () => new RegExp(`^${IP_ADDRESS}$`, 'i');

/** A link into the program itself. */
export const quenbyCommandRegex = () => /quenby:\S+/i;

export const hasValidSchemeRegex = () => /^[a-z][a-z0-9+.-]*:/i;

/** The first group is the sign, the second the name behind it. */
export const hashtagOrMentionRegex = () => /\s([@#])([\w-]+)/i;
