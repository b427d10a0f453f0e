interface Tracker {
  readonly name: string;
  /** Stands in the addresses of its pictures. */
  readonly pattern: string;
  readonly homepage: string;
}

/** Services that tell the sender of a message who has opened it. */
export const TrackingBlacklist: readonly Tracker[] = [
  tracker('HubSpot', 't.signaux', 'https://www.hubspot.com'),
  tracker('HubSpot', 't.senal', 'https://www.hubspot.com'),
  tracker('HubSpot', 't.sidekickopen', 'https://www.hubspot.com'),
  tracker('HubSpot', 't.sigopn', 'https://www.hubspot.com'),
  tracker('Mixmax', 'track.mixmax.com', 'https://www.mixmax.com'),
  tracker('Mixmax', 'email.mixmax.com/e/o', 'https://www.mixmax.com'),
  tracker('Bananatag', 'bl-1.com', 'https://bananatag.com'),
  tracker('Boomerang', 'mailstat.us/tr', 'https://www.boomeranggmail.com'),
  tracker('Cirrus Insight', 'tracking.cirrusinsight.com', 'https://www.cirrusinsight.com'),
  tracker('Constant Contact', 'rs6.net/on.jsp', 'https://www.constantcontact.com'),
  tracker('ContactMonkey', 'contactmonkey.com/api/v1/tracker', 'https://www.contactmonkey.com'),
  tracker('Customer.io', 'customeriomail.com/e/o', 'https://customer.io'),
  tracker('GetNotify', 'email81.com/case', 'https://www.getnotify.com'),
  tracker('Intercom', 'via.intercom.io/o', 'https://www.intercom.com'),
  tracker('Litmus', 'emltrk.com', 'https://www.litmus.com'),
  tracker('Mailchimp', 'list-manage.com/track', 'https://mailchimp.com'),
  tracker('Mailtrack', 'mailtrack.io/trace', 'https://mailtrack.io'),
  tracker('Mandrill', 'mandrillapp.com/track', 'https://mandrillapp.com'),
  tracker('Outreach', 'outrch.com/api/mailings/opened', 'https://www.outreach.io'),
  tracker('Salesloft', 'sdr.salesloft.com', 'https://salesloft.com'),
  tracker('SendGrid', 'sendgrid.net/wf/open', 'https://sendgrid.com'),
  tracker('Streak', 'mailfoogae.appspot.com', 'https://www.streak.com'),
  tracker('Superhuman', 'r.superhuman.com', 'https://superhuman.com'),
  tracker('ToutApp', 'go.toutapp.com', 'https://www.toutapp.com'),
  tracker('Yesware', 't.yesware.com', 'https://www.yesware.com'),
];

function tracker(name: string, pattern: string, homepage: string): Tracker {
  return { name, pattern, homepage };
}
