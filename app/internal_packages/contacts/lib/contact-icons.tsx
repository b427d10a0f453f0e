import { RetinaImg } from 'quenby-component-kit';

/** What stands for each kind of detail. */
const IMAGES = {
  Briefcase: 'contact-work.png',
  Envelope: 'contact-email.png',
  Phone: 'contact-phone.png',
  Map: 'contact-address.png',
  Crown: 'contact-birthday.png',
  People: 'contact-relations.png',
  Link: 'contact-url.png',
  Note: 'contact-notes.png',
  NewPerson: 'contact-new.png',
} as const;

export type ContactIconName = keyof typeof IMAGES;

export function ContactIcon({ name }: { readonly name: ContactIconName }) {
  return (
    <RetinaImg
      className="contact-icon"
      name={IMAGES[name]}
      mode={RetinaImg.Mode.ContentIsMask}
      style={{ width: 15, height: 15 }}
    />
  );
}
