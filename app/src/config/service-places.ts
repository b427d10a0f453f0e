/** Where the parts of a hosted service are reached. All of it follows from one address. */
export interface ServicePlaces {
  /** The origin of its site, where people sign in and programs ask. */
  readonly site: string;
  /** Host and port of what sent mail leads to. A page that blocks a message still trusts the site. */
  readonly trackingHost: string;
  readonly mail: {
    readonly host: string;
    readonly imapPort: number;
    readonly smtpPort: number;
    /** Nobody signs a certificate for this machine's own name. */
    readonly allowsUnprovenCertificate: boolean;
  };
}

/** @param address as in "https://mail.example.org", or "http://127.0.0.1:5101" on this machine */
export function placesOf(address: string): ServicePlaces {
  const { origin, protocol, hostname, port } = new URL(address);
  if (protocol === 'https:') {
    const host = `link.${hostname}`;
    const mail = { host, imapPort: 993, smtpPort: 465, allowsUnprovenCertificate: false };
    return { site: origin, trackingHost: host, mail };
  }
  // The lower ports need rights. For the usual 5101 these are 5102, 5993 and 5465.
  const own = Number(port);
  return {
    site: origin,
    trackingHost: `${hostname}:${own + 1}`,
    mail: {
      host: 'localhost',
      imapPort: own + 892,
      smtpPort: own + 364,
      allowsUnprovenCertificate: true,
    },
  };
}
