import { hostOfWindow } from '../platform/current-platform';
import { ipcBridge } from '../platform/ipc';
import { ownFieldsOf } from '../utils/error-fields';

export interface ErrorLoggerOptions {
  /** The process runs the specs of packages: these report their errors themselves. */
  readonly inSpecMode: boolean;
  readonly inDevMode: boolean;
  readonly resourcePath: string;
}

/** What a window tells the main process of an error, both as JSON texts. */
export interface ErrorReport {
  readonly errorJSON: string;
  readonly extra: string;
}

/** Writes down what went wrong, in the console of its own process and in the main process's. */
export class ErrorLogger {
  constructor(private readonly options: ErrorLoggerOptions) {
    giveErrorsJSONForm();
    const { inDevMode } = options;
    console.debug = (isShown?: unknown, ...args: unknown[]) => {
      if (inDevMode && isShown === true) console.log(...args);
    };
  }

  /** Never fails: uncaught errors end here, and one more of them would come back without end. */
  readonly reportError = (error: unknown, extra: object = {}): void => {
    if (this.options.inSpecMode) return;
    const reported = hasContent(error) ? error : emptyError(error);
    try {
      // At once, since the window may be about to close.
      if (hostOfWindow()) ipcBridge.sendSync('report-error', reportOf(reported, extra));
    } catch {
      // The main process has gone, and this window goes with it.
    }
    try {
      console.error(reported, extra);
    } catch {
      // Nobody reads our output any more.
    }
  };
}

/** Without it errors would be empty objects in JSON. */
function giveErrorsJSONForm() {
  Object.defineProperty(Error.prototype, 'toJSON', {
    value(this: Error) {
      return ownFieldsOf(this);
    },
    configurable: true,
    writable: true,
  });
}

function hasContent(error: unknown): error is Error {
  const { message, stack } = Object(error);
  return [message, stack].some(text => typeof text === 'string' && text !== '');
}

/** Names what was thrown in place of an error, and where it was reported. */
function emptyError(thrown: unknown): Error {
  const error = new Error(`Empty error reported (${descriptionOf(thrown)})`);
  if (typeof thrown !== 'object' || thrown === null) return error;
  const { message: _message, stack: _stack, ...fields } = thrown as Partial<Error>;
  return Object.assign(error, fields);
}

function descriptionOf(thrown: unknown): string {
  try {
    return JSON.stringify(thrown) ?? String(thrown);
  } catch {
    return Object.prototype.toString.call(thrown);
  }
}

function reportOf(error: Error, extra: object): ErrorReport {
  const { message, stack } = error;
  return {
    errorJSON:
      jsonOrNothing(error) ?? JSON.stringify({ message: `Recovered Error: ${message}`, stack }),
    extra: jsonOrNothing(extra) ?? '{}',
  };
}

function jsonOrNothing(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined; // a cycle, for instance
  }
}
