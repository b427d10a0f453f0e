import { bestICSAttachment, type Message } from 'quenby-exports';
import { EventHeader } from './event-header';

/** Above the body of a message with a calendar file. */
export function EventHeaderContainer({ message }: { readonly message: Message }) {
  const file = bestICSAttachment(message.files);
  return file && <EventHeader key={file.id} message={message} file={file} />;
}
EventHeaderContainer.displayName = 'EventHeaderContainer';
