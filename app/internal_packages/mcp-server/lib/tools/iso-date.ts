const ISO_DATE = /^\d{4}-\d\d-\d\d(T\d\d:\d\d(:\d\d([.,]\d+)?)?(Z|[+-]\d\d(:?\d\d)?)?)?$/i;

/**
 * Null for anything else: browsers make some date of nearly every text. A day alone begins at midnight UTC,
 * and a time without a zone is one of this computer's.
 */
export function isoDate(text: string): Date | null {
  if (!ISO_DATE.test(text)) return null;
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? null : date;
}
