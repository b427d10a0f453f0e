import type { ErrorReport } from '../environment/error-logger';
import { isHash } from '../flux/models/utils/plain-objects';

type ReportError = (error: unknown, extra?: object) => void;

/** Takes over an error that a page has reported. Never fails: the page waits for it. */
export function takeErrorReport({ errorJSON, extra }: Partial<ErrorReport>, report: ReportError) {
  try {
    const fields = JSON.parse(errorJSON ?? '{}');
    const details = JSON.parse(extra ?? '{}');
    const { message, stack } = Object(fields);
    // A theme that cannot be compiled gets a box of its own.
    if (isStyleSheetError(fields) || !(message || stack)) return;
    const error = new Error(message);
    report(Object.assign(error, fields), details);
  } catch (error) {
    console.log(error);
    report(error, {});
  }
}

function isStyleSheetError(fields: unknown): boolean {
  if (!isHash(fields)) return false;
  const { line, extract, type } = fields;
  return (
    typeof line === 'number' && Array.isArray(extract) && (type === 'Parse' || type === 'Syntax')
  );
}
