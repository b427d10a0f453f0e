/*
 * Turns a picked, dropped or typed picture into one string, photoURL, and hands it to onChange. A
 * file goes through take, which checks its name, scales it down, uploads it and passes on the
 * address that comes back; the drop-down and the address field write to the same key directly. The
 * string can be empty, the word gravatar, the word custom or an address, and the controls shown
 * follow from it and from resolvedURL. An upload can outlast the component, so take looks at
 * isShown after its slow steps.
 */
import { DropZone, RetinaImg } from 'quenby-component-kit';
import {
  HAS_HOSTED_SERVICE,
  Platform,
  QuenbyAPIRequest,
  WEB_DOMAIN,
  localized,
  type SignatureData,
} from 'quenby-exports';
import { useEffect, useRef, useState } from 'react';
import { PICTURE_EXTENSIONS, pictureExtension, smallPicture } from './signature-picture';

interface SignaturePhotoPickerProps {
  readonly id: string;
  readonly data: SignatureData;
  /**
   * The address to draw, or an empty string for the grey square. It also decides between the
   * Remove button and the address field.
   */
  readonly resolvedURL: string;
  readonly onChange: (key: 'photoURL', value: string) => void;
}

/** A grey square, 90 by 90 pixels. */
const NO_PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAFoAAABaCAAAAAAdwx7eAAAAN0lEQVR42u3MMQEAAAwCIPvnMpgptgsCkJ6JWq1Wq9VqtVqtVqvVarVarVar1Wq1Wq1Wq9Xqj3qcRzr5YVQghwAAAABJRU5ErkJggg==';
const SEPARATOR = '─'.repeat(10);

/** Chooses the picture of a signature: a file, which the hosted service keeps, or one on the web. */
export function SignaturePhotoPicker(props: SignaturePhotoPickerProps) {
  const { id, data, resolvedURL, onChange } = props;
  const [isUploading, setUploading] = useState(false);
  const [isDropping, setDropping] = useState(false);
  // A ref and not state, because take has to see the present value after an await, where state
  // would still be that of the drawing in which it began.
  const isShown = useRef(false);
  useEffect(() => {
    // Set in the effect and not as the initial value: if React runs the cleanup and then the
    // effect again, as its strict mode does in development, the value ends up true.
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  const take = async (path: string) => {
    // The name is checked before the file is read, and smallPicture relies on that check.
    if (!pictureExtension(path)) return refuseFile();
    const picture = await smallPicture(path);
    if (!picture || !isShown.current) return undefined;
    setUploading(true);
    try {
      const { blob, extension, width, height } = picture;
      // Named after the signature, so a new picture of the same type gets the same file name as
      // the one before.
      const filename = `sig-${id}.${extension}`;
      const link = await QuenbyAPIRequest.postStaticAsset({ filename, blob });
      if (!isShown.current) return undefined;
      // The time makes the address differ from the last one even when the file name is the same,
      // so that a cached older picture is not shown for it. A picture of 200 by 130 adds msw=200
      // and msh=130.
      onChange('photoURL', `${link}?t=${Date.now()}&msw=${width}&msh=${height}`);
    } catch (error) {
      if (isShown.current) reportFailure(error as Error);
    }
    // Reached after a success as well as after a reported failure, so the spinner goes away in
    // both cases. The early return above skips it only when the component is gone.
    setUploading(false);
    return undefined;
  };
  const choose = () =>
    AppEnv.showOpenDialog(
      {
        title: localized('Choose an image'),
        buttonLabel: localized('Choose'),
        properties: ['openFile'],
      },
      ([path]) => path && void take(path),
    );

  const { photoURL = '' } = data;
  // Maps the stored string to an entry of the drop-down: '' and 'gravatar' stand for themselves,
  // and an address gives 'custom'. The bare word 'custom', stored when that entry is chosen, does
  // so too, and the address field then shows as empty.
  const source = photoURL === '' || photoURL === 'gravatar' ? photoURL : 'custom';
  const picture = (
    <span className="picture">
      {isUploading ? (
        <RetinaImg
          name="inline-loading-spinner.gif"
          mode={RetinaImg.Mode.ContentDark}
          style={{ width: 14, height: 14 }}
        />
      ) : (
        <img className={resolvedURL ? '' : 'none'} src={resolvedURL || NO_PICTURE} alt="" />
      )}
    </span>
  );
  return (
    <div className="signature-photo">
      <span className="label">{localized('Picture')}</span>
      {/* Recipients get the picture from the service: without one there is nowhere to put a file. */}
      {HAS_HOSTED_SERVICE ? (
        <DropZone
          shouldAcceptDrop={({ dataTransfer }) => dataTransfer.types.includes('Files')}
          onDragStateChange={state => setDropping(state.isDropping)}
          onDrop={({ dataTransfer: { files } }) => {
            // Of several dropped files, the first is taken and the others are ignored.
            const [file] = files;
            if (file) void Platform.filesBridge.pathOf(file, file.name).then(take);
          }}
        >
          <button
            type="button"
            className={isDropping ? 'picture-well dropping' : 'picture-well'}
            onClick={() => void choose()}
          >
            {picture}
            {resolvedURL ? localized('Click to replace') : localized('Click to upload')}
          </button>
        </DropZone>
      ) : (
        <span className="picture-well">{picture}</span>
      )}
      <div className="picture-source">
        <select
          aria-label={localized('Picture')}
          value={source}
          onChange={event => onChange('photoURL', event.target.value)}
        >
          <option value="">{localized('None [picture]')}</option>
          <option value="gravatar">{localized('Gravatar Profile Photo')}</option>
          <option disabled>{SEPARATOR}</option>
          <option value="custom">{localized('Custom Image…')}</option>
        </select>
        {source === 'custom' &&
          (isHosted(resolvedURL) ? (
            <button type="button" className="btn" onClick={() => onChange('photoURL', '')}>
              {localized('Remove')}
            </button>
          ) : (
            <input
              type="text"
              aria-label={localized('Photo URL')}
              placeholder="http://"
              dir="ltr"
              value={photoURL === 'custom' ? '' : photoURL}
              onChange={event => onChange('photoURL', event.target.value)}
            />
          ))}
      </div>
    </div>
  );
}
SignaturePhotoPicker.displayName = 'SignaturePhotoPicker';

/** Whether the hosted service keeps the picture. */
function isHosted(address: string): boolean {
  // Gives null for an empty or half-typed address where the constructor would throw, so the
  // address field stays in place while someone is typing.
  const url = URL.parse(address);
  if (!url) return false;
  const service = new URL(QuenbyAPIRequest.rootURLForServer('identity'));
  // The dots on both sides make the match end at a whole label. With a domain of d.example, both
  // d.example and a.d.example match, but bad.example does not, and neither does xd.example.
  return url.host === service.host || `.${url.hostname}`.endsWith(`.${WEB_DOMAIN}`);
}

function refuseFile() {
  void AppEnv.showErrorDialog(
    localized(
      'Sorry, the file you selected does not look like an image. Please choose a file with one of the following extensions: %@',
      PICTURE_EXTENSIONS.join(','),
    ),
  );
}

function reportFailure({ message }: Error) {
  void AppEnv.showErrorDialog(
    localized(
      "Sorry, we couldn't save your signature image to Quenby's servers. Please try again.\n\n(%@)",
      message,
    ),
  );
}
