import { ContactProfilePhoto, RetinaImg } from 'quenby-component-kit';
import {
  AccountStore,
  MAP_SEARCH,
  getCurrentLocale,
  localized,
  type Contact,
  type ContactGroup,
} from 'quenby-exports';
import type { ReactNode } from 'react';
import { birthdayText } from './birthday-text';
import type { ContactFormData, ContactFormMetadata } from './contact-form-data';
import { ContactIcon, type ContactIconName } from './contact-icons';
import { Store } from './contacts-window-store';
import { typeAsShown } from './entry-types';

export interface ContactDetailReadProps {
  readonly data: ContactFormData;
  readonly contact: Contact;
  readonly metadata: ContactFormMetadata;
  readonly groups: readonly ContactGroup[];
}

/** Everything that is known of a contact. */
export function ContactDetailRead({ data, contact, metadata, groups }: ContactDetailReadProps) {
  const { title, company, notes } = data;
  const account = AccountStore.accountForId(contact.accountId);
  return (
    <div className="contact-read">
      <header>
        <ContactProfilePhoto contact={contact} avatar={data.photoURL} />
        <h1 dir="auto">{data.name?.displayName}</h1>
      </header>
      <Groups contact={contact} groups={groups} />
      {(data.nicknames || []).map(({ value }, index) => (
        <Row key={index}>”{value}”</Row>
      ))}
      {(title || company) && (
        <Row icon="Briefcase">{[title, company].filter(Boolean).join(', ')}</Row>
      )}
      {(data.emailAddresses || []).map(({ value, type }, index) => (
        <Row key={index} icon="Envelope" type={type}>
          <a href={`mailto:${inAddress(value)}`} title={localized('Send email...')}>
            {value}
          </a>
        </Row>
      ))}
      {(data.phoneNumbers || []).map(({ value, type }, index) => (
        <Row key={index} icon="Phone" type={type}>
          <a href={`tel:${inAddress(value.replace(/^tel:/i, ''))}`} title={localized('Call...')}>
            {value}
          </a>
        </Row>
      ))}
      {(data.addresses || []).map(({ formattedValue = '', type }, index) => (
        <Row key={index} icon="Map" type={type}>
          <a href={MAP_SEARCH + encodeURIComponent(formattedValue)}>{formattedValue}</a>
        </Row>
      ))}
      {(data.birthdays || []).map(({ date }, index) => (
        <Row key={index} icon="Crown">
          {birthdayText(date, getCurrentLocale() ?? undefined)}
        </Row>
      ))}
      {(data.relations || []).map(({ person, type }, index) => (
        <Row key={index} icon="People" type={type}>
          {person}
        </Row>
      ))}
      {(data.urls || []).map(({ value, type }, index) => (
        <Row key={index} icon="Link" type={type}>
          {/^https?:\/\//i.test(value) ? (
            <a href={value} title={localized('Visit website...')}>
              {value}
            </a>
          ) : (
            value
          )}
        </Row>
      ))}
      {notes && <Row icon="Note">{notes}</Row>}
      <footer>{`${metadata.origin} (${account?.label ?? localized('Unknown Account')})`}</footer>
    </div>
  );
}

interface RowProps {
  readonly icon?: ContactIconName;
  readonly type?: string;
  readonly children: ReactNode;
}

/** Nothing for an entry that says nothing. */
function Row({ icon, type, children }: RowProps) {
  if (!children) return null;
  return (
    <div className="contact-row">
      <span className="icon">{icon && <ContactIcon name={icon} />}</span>
      <span className="value" dir="auto">
        {children}
        {type && <span className="type"> • {typeAsShown(type.toLowerCase())}</span>}
      </span>
    </div>
  );
}

function Groups({ contact, groups }: Pick<ContactDetailReadProps, 'contact' | 'groups'>) {
  const { accountId } = contact;
  const groupIds = contact.contactGroups as readonly string[];
  if (groupIds.length === 0) return null;
  return (
    <div className="contact-groups">
      {groupIds.map(groupId => {
        const label = groups.find(({ id }) => id === groupId)?.name ?? groupId;
        return (
          <button
            key={groupId}
            type="button"
            onClick={() => Store.setPerspective({ type: 'group', accountId, groupId, label })}
          >
            <RetinaImg name="label.png" mode={RetinaImg.Mode.ContentIsMask} />
            {label}
          </button>
        );
      })}
    </div>
  );
}

/** Or a card could add a subject, or other recipients, to the message. */
const inAddress = (text: string) => text.replace(/[%?&#\s]/g, encodeURIComponent);
