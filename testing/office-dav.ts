/*
 * Stands between a calendar client and a Radicale server and behaves like an office server that
 * writes to guests itself. Requests come through a relay to `answer`, which rewrites listings and
 * lets most other methods pass. For a change it first fetches the stored event, lets `told`
 * compare the two versions, and then stores the text. The letters are only noted, in `letters`,
 * for tests to read. `MANNERS` holds what differs between the two kinds of server.
 */
import {
  type ContentComponent,
  type ContentLine,
  parameterValues,
  readComponents,
  withParameter,
  writeComponent,
} from '../app/src/utils/content-lines';
import { addressOf, answerIn, firstEvent } from '../engine/dav/invitations';
import { type AskServer, type DavQuestion, DavRelay, type RelayedAnswer } from './dav-relay';
import type { DavServer } from './dav-server';

/**
 * `prefix` is where the server seems to live, and `news` names the properties whose change is
 * worth a letter. A new LOCATION alone is news for SOGo, but not for sabre.
 */
const MANNERS = {
  /** Tells guests of everything, unless the text says that the organizer's own program does so. */
  SOGo: { prefix: '/SOGo/dav', news: /^(DT(START|END)|RRULE|STATUS|SUMMARY|LOCATION)$/ },
  /** Tells them of times alone, and notes whom it has told. Whoever reads a calendar is called its owner. */
  sabre: { prefix: '/remote.php/dav', news: /^(DT(START|END)|RRULE|STATUS)$/ },
};

/**
 * An office's server in front of Radicale. Among a person's own calendars and address books it lists those of Kim, whose
 * names begin with hers, and a directory of the staff. It writes to guests by itself.
 */
export class OfficeDav {
  /** Such as "REQUEST ben@example.org", in the order in which they have left. */
  readonly letters: string[] = [];

  private constructor(
    private readonly manner: keyof typeof MANNERS,
    private readonly relay: DavRelay,
  ) {}

  static async before(server: DavServer, manner: keyof typeof MANNERS): Promise<OfficeDav> {
    const office = new OfficeDav(manner, await DavRelay.before(server.url));
    // Set after construction, because the handler needs the finished office.
    office.relay.interfere = (question, ask) => office.answer(question, ask);
    return office;
  }

  get url(): string {
    return new URL(`${MANNERS[this.manner].prefix}/`, this.relay.url).href;
  }

  stop(): void {
    this.relay.stop();
  }

  private async answer(question: DavQuestion, ask: AskServer): Promise<RelayedAnswer> {
    const { prefix } = MANNERS[this.manner];
    const path = question.path.replace(prefix, '');
    // Tells Radicale which prefix to put before the paths in its answers, so that clients come
    // back through the same address.
    const headers = { ...question.headers, 'x-script-name': prefix };
    if (question.method === 'PROPFIND') {
      const answer = await ask({ path, headers });
      // The lazy match with the `s` flag takes one response at a time, even across line breaks; a
      // greedy one would swallow them all as one.
      return { ...answer, text: answer.text!.replace(/<response>.*?<\/response>/gs, this.listed) };
    }
    if (!['PUT', 'DELETE'].includes(question.method)) return ask({ path, headers });
    // The directory of the staff can't be changed, and Radicale isn't even asked.
    if (path.includes('/staff/')) return { status: 412 };
    const { authorization = '' } = headers as DavQuestion['headers'];
    // Has to happen before the change, which overwrites or deletes the former text. Of the headers
    // only the authorization goes along, as a condition such as `If-None-Match` is meant for the
    // change and not for this reading.
    const former = await ask({ method: 'GET', path, headers: { authorization }, text: '' });
    const before = former.status === 200 ? former.text! : '';
    const { text, letters } = this.told(question, before, ownerOf(path));
    const answer = await ask({ path, headers, text });
    // A change that the server has refused sends no letters.
    if (answer.status < 300) this.letters.push(...letters);
    return answer;
  }

  /**
   * An arrow function, because it is handed to `replace` by itself and would otherwise lose
   * `this`.
   */
  private readonly listed = (response: string) => {
    const [, path = ''] = /<href>([^<]*)/.exec(response)!;
    const kinds = [
      path.includes('/staff/') && '<CR:directory />',
      isKims(path) && this.manner === 'sabre' && '<shared xmlns="http://calendarserver.org/ns/" />',
    ];
    // Radicale's paths carry the prefix by now, so it comes off before the owner is read from
    // them.
    const owner = `${MANNERS.SOGo.prefix}/${ownerOf(path.replace(MANNERS[this.manner].prefix, ''))}`;
    return response
      .replace('</resourcetype>', `${kinds.filter(Boolean).join('')}$&`)
      .replace(/(<owner><href>)[^<]*/, this.manner === 'SOGo' ? `$1${owner}` : '$&');
  };

  /** What is stored of a change, and who hears of it. */
  private told({ method, text, headers }: DavQuestion, before: string, owner: string) {
    // A new event has no former one, and a deletion has no new one, so either may be undefined
    // from here on.
    const [event, former] = [text, before].map(firstEvent);
    const organizer = (event ?? former)?.lines.find(({ name }) => name === 'ORGANIZER');
    const isQuiet = this.manner === 'sabre' && headers['schedule-reply'] === 'F';
    if (!organizer || isQuiet) return { text, letters: [] };
    // The owner of the calendar is a guest here. The organizer hears of it when the guest's answer
    // differs from the former one, or when a deleted event had held one.
    if (addressOf(organizer) !== owner) {
      const [answer, formerAnswer] = [event, former].map(each => each && answerIn(each, [owner]));
      const isNew = method === 'DELETE' ? formerAnswer !== undefined : answer !== formerAnswer;
      return { text, letters: isNew ? [`REPLY ${addressOf(organizer)}`] : [] };
    }
    // The organizer's program has said that it writes to the guests itself.
    if (parameterValues(organizer, 'SCHEDULE-AGENT')[0] === 'CLIENT') return { text, letters: [] };
    const [guests, formerGuests] = [event, former].map(guestsOf) as [string[], string[]];
    const isNews = this.newsIn(event) !== this.newsIn(former);
    // Whoever is no longer invited gets a cancellation. After a deletion `guests` is empty, so
    // that is everyone.
    const letters = formerGuests
      .filter(each => !guests.includes(each))
      .map(each => `CANCEL ${each}`);
    // Adds to `letters` while it rewrites the lines. Say Ben and Cid were invited, and now it is
    // Ben and Dora at the same time: Cid gets CANCEL and Dora REQUEST with status 1.1, while Ben
    // gets no letter and status 1.0.
    const noted = (line: ContentLine) => {
      if (line.name !== 'ATTENDEE') return line;
      const isForced = parameterValues(line, 'SCHEDULE-FORCE-SEND')[0] === 'REQUEST';
      const isTold = isNews || isForced || !formerGuests.includes(addressOf(line));
      if (isTold) letters.push(`REQUEST ${addressOf(line)}`);
      const status = isTold ? '1.1' : '1.0';
      return withParameter(
        withParameter(line, 'SCHEDULE-FORCE-SEND', null),
        'SCHEDULE-STATUS',
        status,
      );
    };
    // Needed for both manners, since going through the lines is what collects the requests, even
    // where the rewritten text is not used.
    const [calendar] = readComponents(text);
    const components = calendar?.components.map(each => ({
      ...each,
      lines: each.lines.map(noted),
    }));
    const stored = calendar && writeComponent({ ...calendar, components: components! });
    return { text: this.manner === 'sabre' && stored ? stored : text, letters };
  }

  /**
   * Sorted, so the mere order of lines is no news. Parameters are left out of the comparison, and
   * a missing event gives an empty text.
   */
  private newsIn(event: ContentComponent | undefined): string {
    const lines = event?.lines.filter(({ name }) => MANNERS[this.manner].news.test(name)) ?? [];
    return lines
      .map(({ name, value }) => `${name}:${value}`)
      .sort()
      .join();
  }
}

const isKims = (path: string) => /\/kim[^/]*\//.test(path);
const ownerOf = (path: string) =>
  isKims(path) ? 'kim@example.org' : decodeURIComponent(path.split('/')[1]!);
const guestsOf = (event: ContentComponent | undefined) =>
  event?.lines.filter(({ name }) => name === 'ATTENDEE').map(addressOf) ?? [];
