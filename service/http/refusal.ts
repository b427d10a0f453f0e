import { localized } from '../language/localized';

/** Ends a request with a status other than 200. */
export class Refusal extends Error {
  /**
   * @param message for the person who waits for the answer
   * @param more further fields of the answer, for the program that asked
   */
  constructor(
    readonly status: number,
    message: string,
    readonly more: Readonly<Record<string, unknown>> = {},
  ) {
    super(message);
  }
}

/** Also what belongs to others: whoever asks learns nothing about it. */
export const notFound = () => new Refusal(404, localized('There is nothing here.'));
