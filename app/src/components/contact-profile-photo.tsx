import { useEffect, useState } from 'react';
import { AVATAR_SERVICE } from '../config/service-addresses';
import type { Contact } from '../flux/models/contact';
import { hueForString } from '../flux/models/utils/text-patterns';
import { isBrowser } from '../platform/current-platform';
import { sha256 } from '../services/content-key';
import { RetinaImg } from './retina-img';

export interface ContactProfilePhotoProps {
  readonly contact: Contact;
  /** Whether there may be a picture in a moment. */
  readonly loading?: boolean;
  /** The address of the person's picture. */
  readonly avatar?: string | null;
}

/** A person's picture, or their initials. */
export function ContactProfilePhoto({ contact, loading, avatar }: ContactProfilePhotoProps) {
  return (
    <div className="contact-profile-photo">
      <div className="profile-photo">
        {avatar ? (
          <img src={avatar} alt="Profile" />
        ) : loading ? (
          <div className="default-profile-image">
            <RetinaImg
              className="spinner"
              name="inline-loading-spinner.gif"
              mode={RetinaImg.Mode.ContentDark}
              style={{ width: 20, height: 20 }}
            />
          </div>
        ) : (
          <Initials contact={contact} />
        )}
      </div>
    </div>
  );
}
ContactProfilePhoto.displayName = 'ContactProfilePhoto';

function Initials({ contact }: { readonly contact: Contact }) {
  const hue = hueForString(contact.email);
  const backgroundColor = `hsl(${hue}, 50%, 45%)`;
  // From ochre to turquoise the ground is too light for white letters.
  const color = hue > 22 && hue < 206 ? '#000' : undefined;
  const picture = usePictureOfAddress(contact.email);
  return (
    <div className="default-profile-image" style={{ backgroundColor, color }}>
      {picture && (
        <div className="layer" style={{ zIndex: 2, backgroundImage: `url("${picture}")` }} />
      )}
      <div className="layer" style={{ zIndex: 1 }}>
        {contact.nameAbbreviation()}
      </div>
    </div>
  );
}

/** Transparent for an address without a picture. */
function usePictureOfAddress(email: string | undefined): string | null {
  const [key, setKey] = useState<string | null>(null);
  useEffect(() => {
    let isCurrent = true;
    setKey(null);
    if (isBrowser()) return undefined;
    void sha256((email ?? '').trim().toLowerCase()).then(digest => isCurrent && setKey(digest));
    return () => {
      isCurrent = false;
    };
  }, [email]);
  return key && `${AVATAR_SERVICE}/avatar/${key}/?s=88&msw=88&msh=88&d=blank`;
}
