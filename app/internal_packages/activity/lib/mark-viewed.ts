import { announcement } from 'quenby-exports';

/** The person has closed the list, and so has seen all that was in it. */
export const markViewed = announcement<[]>();
