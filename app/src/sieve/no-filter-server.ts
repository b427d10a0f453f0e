/** The client lacks something to reach the filters of an account with. The message is for people. */
export class NoFilterServer extends Error {}
