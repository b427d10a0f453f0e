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
    /** For the filters of the mail server. */
    readonly sievePort: number;
    /** Nobody signs a certificate for this machine's own name. */
    readonly allowsUnprovenCertificate: boolean;
  };
}

/** @param address as in "https://mail.example.org", or "http://127.0.0.1:5101" on this machine */
export function placesOf(address: string): ServicePlaces {
  const { origin, protocol, hostname, port } = new URL(address);
  if (protocol === 'https:') {
    const host = `link.${hostname}`;
    const ports = { imapPort: 993, smtpPort: 465, sievePort: 4190 };
    const mail = { host, ...ports, allowsUnprovenCertificate: false };
    return { site: origin, trackingHost: host, mail };
  }
  // The lower ports need rights. For the usual 5101 these are 5102, 5993, 5465 and 4190.
  const own = Number(port);
  return {
    site: origin,
    trackingHost: `${hostname}:${own + 1}`,
    mail: {
      host: 'localhost',
      imapPort: own + 892,
      smtpPort: own + 364,
      sievePort: own - 911,
      allowsUnprovenCertificate: true,
    },
  };
}
