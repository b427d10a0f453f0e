import { useSyncExternalStore } from 'react';
import { minutes } from '../dates/minutes';
import { useSetting } from './use-setting';

/** What `read` gives now. Each minute it is asked again, and what has changed is drawn. */
export function usePassingTime<Value extends string | number | boolean>(read: () => Value): Value {
  return useSyncExternalStore(listen, read);
}

/** When the present day has begun, in milliseconds since 1970. */
export function useToday(): number {
  return usePassingTime(today);
}

/** For what shows dates: they change with the person's clock, and when "today" has become yesterday. */
export function useWrittenDates(): void {
  useSetting('core.workspace.use24HourClock');
  useToday();
}

const today = () => new Date().setHours(0, 0, 0, 0);

function listen(update: () => void): () => void {
  const subscription = minutes.subscribe(update);
  return () => subscription.unsubscribe();
}
