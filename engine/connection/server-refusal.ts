/**
 * The server understood the command and said no: no right, no room, no such folder. Trying again
 * at once would not help, unlike after a lost connection.
 */
export class ServerRefusal extends Error {
  constructor(
    /** The command that was refused. */
    readonly what: string,
    /** The server's own words, for the person. */
    readonly response: string,
    /** The code in brackets that some servers add, such as OVERQUOTA or NONEXISTENT. */
    readonly serverResponseCode = '',
  ) {
    super(`${what} - the server refused: ${response || 'no reason given'}`);
  }
}
