import ICAL from 'ical.js';
import { unfolded } from '../utils/content-lines';
import { withoutStackedMarks } from '../utils/stacked-marks';
import { calmZones } from './calm-zones';
import { isAbbreviation, timeZoneNamed } from './time-zones';

const DATE_PROPERTIES = ['dtstart', 'dtend', 'exdate', 'rdate'];
/** How the parser reads a bare date that does not say it is one. */
const WITHOUT_TIME = /T::$/;

/** A component in the parser's JSON form (RFC 7265). */
type JCalComponent = [name: string, properties: JCalProperty[], components: JCalComponent[]];
type JCalProperty = [
  name: string,
  parameters: Record<string, unknown>,
  type: string,
  ...values: unknown[],
];

/** Reads an iCalendar text, its time zones by their names. Fails when the text is none. */
export function parseCalendar(ics: string): ICAL.Component {
  // Strangers write the titles of invitations, and a window would stop at some ten thousand accents.
  const json = ICAL.parse(withoutStackedMarks(unfolded(ics))) as JCalComponent;
  repairDates(json);
  const root = new ICAL.Component(json);
  const zonesOfFile = root.getTimeZoneByID.bind(root);
  const hasCalmClocks = calmZones(root);
  root.getTimeZoneByID = tzid => {
    const isCalm = hasCalmClocks(tzid);
    const ownRules = isAbbreviation(tzid) && isCalm && hasRules(root, tzid);
    if (ownRules) return zonesOfFile(tzid);
    return timeZoneNamed(tzid) ?? (isCalm ? zonesOfFile(tzid) : ICAL.Timezone.localTimezone);
  };
  return root;
}

const hasRules = (root: ICAL.Component, tzid: string) =>
  root
    .getAllSubcomponents('vtimezone')
    .some(
      zone => zone.getFirstPropertyValue('tzid') === tzid && zone.getAllSubcomponents().length > 0,
    );

/** Some calendars leave out that a date is one; as a time it could not be read at all. */
function repairDates([, properties, components]: JCalComponent): void {
  for (const property of properties) {
    const [name, parameters, type, firstValue] = property;
    const isBareDate =
      DATE_PROPERTIES.includes(name) &&
      !parameters.value &&
      type === 'date-time' &&
      WITHOUT_TIME.test(String(firstValue));
    if (!isBareDate) continue;
    const dates = property.slice(3).map(value => String(value).replace(WITHOUT_TIME, ''));
    property.splice(2, property.length, 'date', ...dates);
  }
  components.forEach(repairDates);
}
