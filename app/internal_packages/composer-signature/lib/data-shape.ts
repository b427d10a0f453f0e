/*
 * Lists the fields of a signature's data, each with its label and, for the colour, an example to
 * show as placeholder. `keyof SignatureData` makes the compiler refuse a key that the data does
 * not have, but it does not notice a key that is missing from the list. The labels are translated
 * once, when the module is loaded.
 */
import { localized, type SignatureData } from 'quenby-exports';

interface SignatureField {
  readonly key: keyof SignatureData;
  readonly label: string;
  readonly placeholder?: string;
}

/** What a template can show, in the order in which it is asked for. */
export const DataShape: readonly SignatureField[] = [
  { key: 'name', label: localized('Name [person]') },
  { key: 'title', label: localized('Title') },
  { key: 'phone', label: localized('Phone') },
  { key: 'email', label: localized('Email Address') },
  { key: 'fax', label: localized('Fax') },
  { key: 'address', label: localized('Address') },
  { key: 'websiteURL', label: localized('Website') },
  { key: 'facebookURL', label: localized('Facebook URL') },
  { key: 'linkedinURL', label: localized('LinkedIn URL') },
  { key: 'mediumURL', label: localized('Medium Handle') },
  { key: 'githubURL', label: localized('GitHub Username') },
  { key: 'youtubeURL', label: localized('YouTube') },
  { key: 'twitterHandle', label: localized('Twitter Handle') },
  { key: 'instagramURL', label: localized('Instagram URL') },
  {
    key: 'tintColor',
    label: localized('Theme Color'),
    placeholder: localized('ex: #419bf9, purple'),
  },
];
