import { X509Certificate } from 'node:crypto';
import {
  checkServerIdentity,
  createSecureContext,
  rootCertificates,
  type ConnectionOptions,
  type SecureContext,
} from 'node:tls';

/** What somebody has decided about a server whose certificate nobody vouches for. */
export interface ServerTrust {
  /** Whatever its certificate says. */
  readonly allowsUnprovenCertificate?: boolean;
  /** This one beside those that are proven, in PEM. */
  readonly trustedCertificate?: string | undefined;
}

/** To make one takes as long as reading a message. */
const contexts = new Map<string, SecureContext>();

/** For Node's connections, and for the libraries on top of them. */
export function tlsOptions({
  allowsUnprovenCertificate = false,
  trustedCertificate,
}: ServerTrust): ConnectionOptions {
  if (!trustedCertificate) return { rejectUnauthorized: !allowsUnprovenCertificate };
  const { raw } = new X509Certificate(trustedCertificate);
  let secureContext = contexts.get(trustedCertificate);
  if (!secureContext) {
    const ca = [...rootCertificates, trustedCertificate];
    // Most firms sign it with one of their own that the server does not show.
    secureContext = createSecureContext({ ca, allowPartialTrustChain: true });
    contexts.set(trustedCertificate, secureContext);
  }
  return {
    rejectUnauthorized: true,
    secureContext,
    // It may have been made for another name.
    checkServerIdentity: (host, peer) =>
      peer.raw.equals(raw) ? undefined : checkServerIdentity(host, peer),
  };
}
