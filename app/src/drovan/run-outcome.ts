import { localized } from '../intl';
import type { EngineOutcome } from '../platform/host-requests';
import { withoutSecrets, type SecretOwners } from '../utils/secret-stripping';
import { ERROR_TEXTS, LocalizedErrorStrings } from './error-strings';

/** A run of the sync engine that came to nothing, with a message for the person. */
export class DrovanError extends Error {
  constructor(
    message: string,
    /** What the engine had to say, without passwords. */
    readonly rawLog: string,
    /** What it is about in English, for whoever decides by the words. */
    readonly englishMessage: string,
  ) {
    super(message);
  }
}

/** What the engine ends with when it could not do its work. */
interface Refusal {
  /** A key of the known errors, or a sentence. */
  readonly error: string;
  /** The server that is to blame. */
  readonly error_service?: string;
  readonly log?: string;
}

/** The object with which the engine has ended. Throws a `DrovanError` when it did not do its work. */
export function responseOf(
  mode: string,
  outcome: EngineOutcome,
  secrets: SecretOwners = {},
): Readonly<Record<string, unknown>> {
  const { code, output, errorOutput } = outcome;
  const response = objectIn(output.slice(output.lastIndexOf('\n') + 1));
  if (response && code === 0) return response;
  if (!response || typeof response.error !== 'string') throw crash(mode, outcome, secrets);

  const { error, error_service: service, log } = response as unknown as Refusal;
  const inWords = (texts: Readonly<Record<string, string>>) => {
    const message = Object.hasOwn(texts, error) ? texts[error]! : error;
    return service ? `${message} (${service.toUpperCase()})` : message;
  };
  throw new DrovanError(
    inWords(LocalizedErrorStrings),
    withoutSecrets([log, errorOutput].filter(Boolean).join('\n'), secrets),
    inWords(ERROR_TEXTS),
  );
}

function crash(mode: string, outcome: EngineOutcome, secrets: SecretOwners): DrovanError {
  const { code, signal, output, errorOutput } = outcome;
  const log = withoutSecrets(output + errorOutput, secrets);
  if (mode === 'test' && /"offline"\s*:\s*true/.test(log)) {
    return new DrovanError(
      LocalizedErrorStrings.ErrorConnection!,
      log,
      ERROR_TEXTS.ErrorConnection,
    );
  }
  const exit = signal ? `signal ${signal}` : code;
  return new DrovanError(
    `${localized('An unknown error has occurred')} drovan: ${exit}. ${log}`,
    log,
    'An unknown error has occurred',
  );
}

function objectIn(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' ? (value as Record<string, unknown> | null) : null;
  } catch {
    return null;
  }
}
