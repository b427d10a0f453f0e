import { type Ref, useImperativeHandle, useRef } from 'react';
import type { EventAttendee } from '../../calendar/occurrences';
import { Contact } from '../../flux/models/contact';
import { localized } from '../../intl';
import { type Participants, ParticipantsTextField } from '../participants-text-field';

interface EventAttendeesInputProps {
  readonly attendees: readonly EventAttendee[];
  /** Gets the whole new list. */
  readonly change: (attendees: readonly EventAttendee[]) => void;
  readonly className?: string;
  readonly onEmptied?: () => void;
  readonly onFocus?: () => void;
  readonly ref?: Ref<EventAttendeesInputHandle>;
}

export interface EventAttendeesInputHandle {
  focus(): void;
  /** Takes in what is still being typed. */
  finishInput(): Promise<void>;
}

/** The guests of an event, each a token. Whoever stays keeps their answer. */
export function EventAttendeesInput(props: EventAttendeesInputProps) {
  const { attendees, change, className, onEmptied, onFocus, ref } = props;
  const field = useRef<ParticipantsTextField>(null);
  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus(),
    finishInput: async () => field.current?.finishInput(),
  }));
  const changeContacts = ({ to = [] }: Partial<Participants>) => {
    const changed = to.map((contact, index) => attendeeOf(contact, index, attendees));
    // Somebody who was there already was named again.
    const isSame = changed.length === attendees.length && changed.every(isOneOf(attendees));
    if (!isSame) change(changed);
  };
  return (
    <ParticipantsTextField
      ref={field}
      field="to"
      label={localized('Invitees')}
      className={className}
      participants={{
        cc: [],
        bcc: [],
        replyTo: [],
        to: attendees.map(({ email, name }) => new Contact({ email, name })),
      }}
      change={changeContacts}
      onEmptied={onEmptied}
      onFocus={onFocus}
    />
  );
}

const isOneOf = (attendees: readonly EventAttendee[]) => (attendee: EventAttendee) =>
  attendees.includes(attendee);

function attendeeOf(
  contact: Contact,
  index: number,
  known: readonly EventAttendee[],
): EventAttendee {
  const { email } = contact;
  // An address by itself is also taken for the name.
  const name = contact.name === email ? '' : (contact.name ?? '');
  const former = known.find(attendee => attendee.email === email);
  if (!former) return { email, name, partstat: 'NEEDS-ACTION' };
  const isRenamed = known[index] === former && name !== '' && name !== former.name;
  return isRenamed ? { ...former, name } : former;
}
