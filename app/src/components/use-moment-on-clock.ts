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

/**
 * A moment that stands for its day and time of day, and so goes with the clocks when the person travels. Who was looking
 * at the present day sees the next one as soon as that has begun.
 */
export function useMomentOnClock<Moment extends Date | undefined>(
  first: () => Moment,
): MomentOnClock<Moment> {
  const zone = usePassingTime(localTimeZone);
  const today = usePassingTime(presentDay);
  const [chosen, choose] = useState(() => ({ moment: first(), zone, today }));
  const setMoment = useCallback(
    (moment: Moment) => choose({ moment, zone: localTimeZone(), today: presentDay() }),
    [],
  );
  if (chosen.zone === zone && chosen.today === today) return { ...chosen, setMoment };
  const moment = chosen.moment && followed(chosen.moment, chosen);
  choose({ moment: moment as Moment, zone, today });
  return { moment: moment as Moment, zone, setMoment };
}

const presentDay = () => new Date().toDateString();

function followed(moment: Date, former: { readonly zone: string; readonly today: string }): Date {
  const here = former.zone === localTimeZone() ? moment : onClocksHere(moment, former.zone);
  const isBehind = former.today !== presentDay() && here.toDateString() === former.today;
  return isBehind ? new Date() : here;
}

const onClocksHere = (moment: Date, zone: string) =>
  new Date(shownInZone(Math.floor(moment.getTime() / 1000), zone) * 1000);
