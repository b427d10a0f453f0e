import { announcement, type Message } from 'quenby-exports';

/** Loads the pictures of a message until the program ends. */
export const temporarilyEnableImages = announcement<[message: Message]>();

/** Loads the pictures of everything that its sender has sent and will send. */
export const permanentlyEnableImages = announcement<[message: Message]>();
