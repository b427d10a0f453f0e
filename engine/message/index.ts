/**
 * What the engine does with the text of messages: plain functions, without database or network.
 *
 * - `readHeaders`: the raw header of a message → ids, people, date, subject
 * - `messageKey`: what a message's id is made of
 * - `readStructure`: BODYSTRUCTURE → the parts to read as text, and the files
 * - `summarizeThread`: what a thread says about its messages
 * - `isFromUser`, `isSentBy`: whose mail it is
 */
export { messageKey, readHeaders, USED_HEADER_FIELDS } from './message-headers';
export type { Arrival, MessageHeaders } from './message-headers';
export { attachmentsAmong, isCalendar, isPicture, readStructure } from './structure';
export type { FileOwner, FilePart, MessageStructure, PartNode, TextPart } from './structure';
export { summarizeThread } from './thread-summary';
export type { SummarizedMessage, ThreadSummary } from './thread-summary';
export { isFromUser, isSentBy } from './sender';
