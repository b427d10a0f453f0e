/**
 * What feature packages import as `quenby-exports`: every shared class, store and helper by name.
 * This file tells the types; in a window each name loads its module when it is first read.
 */
export { imapUtf7 } from '../utils/imap-utf7';
