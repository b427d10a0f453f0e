/** What somebody has typed that cannot be; the message is for them. */
export class NotAccepted extends Error {}
