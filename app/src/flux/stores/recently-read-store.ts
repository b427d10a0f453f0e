import { announcement } from '../announcement';

/** Threads that the user has just read. So far none is ever noted. */
export const RecentlyReadStore = {
  ids: [] as readonly string[],
  listen: announcement<[]>().listen,
};
