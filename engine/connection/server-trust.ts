import { X509Certificate } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { isIP } from 'node:net';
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

/** The authorities that this computer knows, those of firms and universities too. Node has a list of its own. */
const SYSTEM_AUTHORITIES = '/etc/ssl/certs/ca-certificates.crt';

/** By the certificate that somebody has vouched for. To make one takes as long as reading a message. */
const contexts = new Map<string, SecureContext>();

/** For Node's connections, and for the libraries on top of them. */
export function tlsOptions({
  allowsUnprovenCertificate = false,
  trustedCertificate,
}: ServerTrust): ConnectionOptions {
  if (!trustedCertificate) {
    const secureContext = knowsSystemAuthorities() ? contextWith('') : undefined;
    return {
      rejectUnauthorized: !allowsUnprovenCertificate,
      ...(secureContext && { secureContext }),
    };
  }
  const { raw } = new X509Certificate(trustedCertificate);
  return {
    rejectUnauthorized: true,
    secureContext: contextWith(trustedCertificate),
    // It may have been made for another name.
    checkServerIdentity: (host, peer) =>
      peer.raw.equals(raw) ? undefined : checkServerIdentity(host, peer),
  };
}

/** For connections that we secure ourselves. */
export function secureOptions({
  host,
  ...trust
}: ServerTrust & { readonly host: string }): ConnectionOptions {
  // An address has no place in the greeting of TLS, though the certificate has to name it.
  const servername = isIP(host) ? {} : { servername: host };
  return { host, ...servername, ...tlsOptions(trust) };
}

/** A list of one's own takes the place of what that variable names. */
function knowsSystemAuthorities(): boolean {
  return process.env['NODE_EXTRA_CA_CERTS'] === undefined && existsSync(SYSTEM_AUTHORITIES);
}

function contextWith(trustedCertificate: string): SecureContext {
  const known = contexts.get(trustedCertificate);
  if (known) return known;
  const ca = [...rootCertificates];
  if (knowsSystemAuthorities()) ca.push(readFileSync(SYSTEM_AUTHORITIES, 'latin1'));
  if (trustedCertificate) ca.push(trustedCertificate);
  // Most firms sign it with one of their own that the server does not show.
  const context = createSecureContext({ ca, allowPartialTrustChain: trustedCertificate !== '' });
  contexts.set(trustedCertificate, context);
  return context;
}
