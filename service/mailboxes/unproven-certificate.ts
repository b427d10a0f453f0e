import { NotAccepted } from '../not-accepted';

/** Nobody vouches for a mail server's certificate. Whoever adds the mailbox may trust it all the same. */
export class UnprovenCertificate extends NotAccepted {
  constructor(
    message: string,
    readonly host: string,
    readonly fingerprint: string,
  ) {
    super(message);
  }
}
