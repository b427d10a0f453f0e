/** Services for video meetings, by their hosts. The first that occurs in an event's texts counts. */

interface MeetingService {
  readonly pattern: RegExp;
  readonly display: string;
}

const HOSTS = [
  ...'zoom.us meet.google.com teams.microsoft.com teams.live.com webex.com'.split(' '),
  ...'whereby.com meet.jit.si gotomeeting.com gotomeet.me bluejeans.com'.split(' '),
  ...'chime.aws ringcentral.com livestorm.co bigmarker.com demio.com'.split(' '),
  ...'around.co calendly.com join.skype.com discord.gg'.split(' '),
];

const named = (host: string, path = ''): MeetingService => ({
  pattern: new RegExp(`${host}${path}`.replace(/[./]/g, '\\$&'), 'i'),
  display: host,
});

export const MEETING_URL_PATTERNS: readonly MeetingService[] = [
  ...HOSTS.map(host => named(host)),
  named('app.slack.com', '/calls'),
  { pattern: /facetime:/i, display: 'FaceTime' },
];

/** The service's name, or the host of a link in the location; null for an event without either. */
export function extractMeetingDomain(location: string, description: string): string | null {
  const text = `${location} ${description}`;
  const service = MEETING_URL_PATTERNS.find(({ pattern }) => pattern.test(text));
  if (service) return service.display;
  const host = /https?:\/\/([^/\s]+)/i.exec(location)?.[1];
  return host?.toLowerCase().replace(/^www\./, '') ?? null;
}
