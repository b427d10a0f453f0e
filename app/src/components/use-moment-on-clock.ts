import { useCallback, useState } from 'react';
import { shownInZone } from '../calendar/zone-clock';
import { localTimeZone } from '../dates/local-dates';
import { usePassingTime } from './use-passing-time';

interface MomentOnClock<Moment> {
  readonly moment: Moment;
  /** Changes after a journey. What has kept midnights has to begin anew then. */
  readonly zone: string;
  readonly setMoment: (moment: Moment) => void;
}

/** A moment that stands for its day and time of day, and so goes with the clocks when the person travels. */
export function useMomentOnClock<Moment extends Date | undefined>(
  first: () => Moment,
): MomentOnClock<Moment> {
  const zone = usePassingTime(localTimeZone);
  const [chosen, choose] = useState(() => ({ moment: first(), zone }));
  const setMoment = useCallback((moment: Moment) => choose({ moment, zone: localTimeZone() }), []);
  if (chosen.zone === zone) return { ...chosen, setMoment };
  const moment = (chosen.moment && onClocksHere(chosen.moment, chosen.zone)) as Moment;
  choose({ moment, zone });
  return { moment, zone, setMoment };
}

const onClocksHere = (moment: Date, zone: string) =>
  new Date(shownInZone(Math.floor(moment.getTime() / 1000), zone) * 1000);
