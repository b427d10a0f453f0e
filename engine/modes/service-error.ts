import type { Service } from '../error-keys';
import { describeError } from '../log';

/** Ends a run with an error that belongs to one of the account's servers. */
export class ServiceError extends Error {
  constructor(
    readonly service: Service,
    cause: unknown,
  ) {
    super(describeError(cause), { cause });
  }
}
