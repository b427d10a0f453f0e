const cidRegexString = `src=['"]cid:([^'"]*)['"]`;

/** Finds the places of a body that show an attachment; the first group is its content id. */
export const MessageUtils = { cidRegexString, cidRegex: new RegExp(cidRegexString, 'g') };
