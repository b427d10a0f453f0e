/**
 * What SQLite says of a file that is damaged for good. Anything else may pass, such as a full disk or a library that is
 * being installed, and to fetch all mail anew takes hours.
 */
export const DAMAGED_DATABASE = /malformed|not a database/i;

/** The engine's words for one that it cannot bring up to date, such as after the way back to a former version. */
export const DATABASE_OF_ANOTHER_VERSION = /another version of Quenby/;
