import { ContactProfilePhoto } from 'quenby-component-kit';
import { localized, type Contact } from 'quenby-exports';
import { useState, type ReactNode } from 'react';
import type {
  AddressRecord,
  BirthdayRecord,
  ContactFormData,
  NameRecord,
  RelationRecord,
  ValueRecord,
} from './contact-form-data';
import { ContactIcon, type ContactIconName } from './contact-icons';
import { typeAsShown, typeAsStored } from './entry-types';
import { ListEditor } from './list-editor';
import { TypeaheadFreeInput } from './typeahead-free-input';
import { YYMMDDInput } from './yymmdd-input';

const BaseTypes = ['Home', 'Work', 'Other'];
const PhoneTypes = [
  ...BaseTypes,
  ...['Mobile', 'Main', 'Home Fax', 'Work Fax', 'Google Voice', 'Pager'],
];
const WebTypes = ['Profile', 'Blog', 'Home Page', 'Work'];
const RelationTypes = [
  ...['Spouse', 'Child', 'Mother', 'Father', 'Parent', 'Brother', 'Sister', 'Friend', 'Relative'],
  ...['Manager', 'Assistant', 'Reference', 'Partner', 'Domestic Partner'],
];

const BLANK_VALUE: ValueRecord = { value: '', type: '' };
const BLANK_NICKNAME: ValueRecord = { value: '' };
const BLANK_RELATION: RelationRecord = { person: '', type: '' };
const BLANK_BIRTHDAY: BirthdayRecord = { date: { year: null, month: null, day: null } };
const BLANK_ADDRESS: AddressRecord = {
  type: '',
  formattedValue: '',
  city: '',
  country: '',
  postalCode: '',
  region: '',
  streetAddress: '',
  extendedAddress: '',
};

export interface ContactDetailEditProps {
  readonly data: ContactFormData;
  readonly contact: Contact;
  /** Gets each changed field with its whole new value. */
  readonly onChange: (changes: ContactFormData) => void;
}

/** The form for a contact. */
export function ContactDetailEdit({ data, contact, onChange }: ContactDetailEditProps) {
  const { name = {} } = data;
  const changeName = (part: NameRecord) => onChange({ name: { ...name, ...part } });
  return (
    <div className="contact-edit">
      <section>
        <ContactProfilePhoto contact={contact} avatar={data.photoURL} />
        <div>
          <Columns>
            <Field
              label={localized('First Name')}
              // Otherwise the first letters would be keys for the list of contacts.
              autoFocus
              value={name.givenName}
              onChange={givenName => changeName({ givenName })}
            />
            <Field
              label={localized('Last Name')}
              value={name.familyName}
              onChange={familyName => changeName({ familyName })}
            />
          </Columns>
          <ListEditor<ValueRecord>
            items={data.nicknames || []}
            itemTemplate={BLANK_NICKNAME}
            onChange={nicknames => onChange({ nicknames })}
          >
            {({ value }, change) => (
              <Field
                label={localized('Nickname')}
                value={value}
                onChange={text => change({ value: text })}
              />
            )}
          </ListEditor>
        </div>
      </section>
      <Section icon="Briefcase">
        <Columns>
          <Field
            label={localized('Title')}
            value={data.title}
            onChange={title => onChange({ title })}
          />
          <Field
            label={localized('Company')}
            value={data.company}
            onChange={company => onChange({ company })}
          />
        </Columns>
      </Section>
      <Section icon="Envelope">
        <ValueList
          label={localized('Email')}
          types={BaseTypes}
          items={data.emailAddresses}
          onChange={emailAddresses => onChange({ emailAddresses })}
        />
      </Section>
      <Section icon="Phone">
        <ValueList
          label={localized('Phone')}
          types={PhoneTypes}
          items={data.phoneNumbers}
          onChange={phoneNumbers => onChange({ phoneNumbers })}
        />
      </Section>
      <Section icon="Map">
        <ListEditor<AddressRecord>
          items={data.addresses || []}
          itemTemplate={BLANK_ADDRESS}
          onChange={addresses => onChange({ addresses })}
        >
          {(address, change) => <AddressFields address={address} onChange={change} />}
        </ListEditor>
      </Section>
      <Section icon="Crown">
        <ListEditor<BirthdayRecord>
          items={data.birthdays || []}
          itemTemplate={BLANK_BIRTHDAY}
          onChange={birthdays => onChange({ birthdays })}
        >
          {({ date }, change) => (
            <YYMMDDInput value={date} onChange={changed => change({ date: changed })} />
          )}
        </ListEditor>
      </Section>
      {data.relations && (
        <Section icon="People">
          <ListEditor<RelationRecord>
            items={data.relations}
            itemTemplate={BLANK_RELATION}
            onChange={relations => onChange({ relations })}
          >
            {({ person, type }, change) => (
              <Columns>
                <Field
                  label={localized('Relation')}
                  value={person}
                  onChange={text => change({ person: text })}
                />
                <TypeField
                  types={RelationTypes}
                  value={type}
                  onChange={text => change({ type: text })}
                />
              </Columns>
            )}
          </ListEditor>
        </Section>
      )}
      <Section icon="Link">
        <ValueList
          label={localized('Link')}
          types={WebTypes}
          items={data.urls}
          onChange={urls => onChange({ urls })}
        />
      </Section>
      <Section icon="Note">
        <label className="contact-field">
          {localized('Notes')}
          <textarea
            rows={4}
            dir="auto"
            value={data.notes ?? ''}
            onChange={event => onChange({ notes: event.target.value })}
          />
        </label>
      </Section>
    </div>
  );
}

function Section({ icon, children }: { icon: ContactIconName; children: ReactNode }) {
  return (
    <section>
      <ContactIcon name={icon} />
      <div>{children}</div>
    </section>
  );
}

const Columns = ({ children }: { readonly children: ReactNode }) => (
  <div className="contact-fields">{children}</div>
);

interface FieldProps {
  readonly label: string;
  readonly autoFocus?: boolean;
  readonly value: string | undefined;
  readonly onChange: (text: string) => void;
}

function Field({ label, autoFocus, value = '', onChange }: FieldProps) {
  return (
    <label className="contact-field">
      {label}
      <input
        type="text"
        dir="auto"
        autoFocus={autoFocus}
        value={value}
        onChange={event => onChange(event.target.value)}
      />
    </label>
  );
}

interface TypeFieldProps extends Omit<FieldProps, 'label'> {
  readonly types: readonly string[];
}

function TypeField({ types, value = '', onChange }: TypeFieldProps) {
  const [typed, setTyped] = useState('');
  const change = (text: string) => {
    setTyped(text);
    onChange(typeAsStored(text));
  };
  return (
    <TypeaheadFreeInput
      aria-label={localized('Type')}
      placeholder={localized('Label')}
      suggestions={types.map(typeAsShown)}
      // Nothing changes below the fingers of somebody who goes on from a whole word.
      value={typeAsStored(typed) === value ? typed : typeAsShown(value)}
      onChange={event => change(event.target.value)}
    />
  );
}

interface ValueListProps {
  readonly label: string;
  readonly types: readonly string[];
  readonly items: readonly ValueRecord[] | false | undefined;
  readonly onChange: (items: readonly ValueRecord[]) => void;
}

function ValueList({ label, types, items, onChange }: ValueListProps) {
  return (
    <ListEditor<ValueRecord> items={items || []} itemTemplate={BLANK_VALUE} onChange={onChange}>
      {({ value, type }, change) => (
        <Columns>
          <Field label={label} value={value} onChange={text => change({ value: text })} />
          <TypeField types={types} value={type} onChange={text => change({ type: text })} />
        </Columns>
      )}
    </ListEditor>
  );
}

interface AddressFieldsProps {
  readonly address: AddressRecord;
  readonly onChange: (changes: AddressRecord) => void;
}

function AddressFields({ address, onChange }: AddressFieldsProps) {
  const field = (label: string, part: keyof AddressRecord) => (
    <Field label={label} value={address[part]} onChange={text => onChange({ [part]: text })} />
  );
  return (
    <>
      {field(localized('Street Address'), 'streetAddress')}
      {field(localized('Street Address line 2'), 'extendedAddress')}
      {field(localized('City'), 'city')}
      <Columns>
        {field(localized('Region'), 'region')}
        {field(localized('Postal Code'), 'postalCode')}
      </Columns>
      {field(localized('Country'), 'country')}
      <TypeField types={BaseTypes} value={address.type} onChange={type => onChange({ type })} />
    </>
  );
}
