/**
 * Text patterns that several features share. Every call gives a new pattern: a global one keeps its
 * place in the last text it searched, and the next search would begin there.
 */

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
const DOMAIN = `[A-Za-z0-9.${INTERNATIONAL_LETTERS}\\-]+\\.[A-Za-z]{2,63}`;

export interface EmailPatternOptions {
  /** The address begins the text or follows a blank, which then belongs to the match. */
  readonly requireStartOrWhitespace?: boolean;
  /** The address ends the text. */
  readonly matchTailOfString?: boolean;
}

/** Finds e-mail addresses; the first group is the address. */
function emailRegex(options: EmailPatternOptions = {}): RegExp {
  const start = options.requireStartOrWhitespace ? '(?:^|\\s)' : '';
  const end = options.matchTailOfString ? '$' : '';
  return new RegExp(`${start}(${LOCAL_PART}@${DOMAIN})${end}`, 'g');
}

/** Finds the characters that no file name may hold on every system. */
function illegalPathCharactersRegexp(): RegExp {
  return /[\\/:|?*><"#]/g;
}

export const RegExpUtils = { emailRegex, illegalPathCharactersRegexp };
