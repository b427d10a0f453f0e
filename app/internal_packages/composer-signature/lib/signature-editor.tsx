/*
 * Draws the form for one signature: its name, the addresses that use it by default, a preview, the
 * template strip, and below that either the contact fields or the raw HTML. Title and contact
 * fields are controlled by the signature prop, so an edit goes out through upsertSignature or
 * changeData and shows once the prop comes back changed. The HTML source differs: the textarea
 * takes the body once and then holds its own text. A resolved copy of the data decides which of
 * the two lower sections appears.
 */
import {
  Actions,
  Platform,
  localized,
  type Contact,
  type Signature,
  type SignatureData,
} from 'quenby-exports';
import { DataShape } from './data-shape';
import { ResolveSignatureData } from './resolve-signature-data';
import { SignatureAccountDefaultPicker } from './signature-account-default-picker';
import { changeData, changeHTML } from './signature-changes';
import { SignaturePhotoPicker } from './signature-photo-picker';
import { SignaturePreview } from './signature-preview';
import { SignatureTemplatePicker } from './signature-template-picker';
import { DEFAULT_TEMPLATE } from './signature-templates';

interface SignatureEditorProps {
  readonly signature: Signature | undefined;
  /** Which signature each address has. */
  readonly defaults: Readonly<Record<string, string | null>>;
  readonly senders: readonly Contact[];
}

/**
 * Lets the form be drawn when there is no signature, with strings for the id, title and body. The
 * form is then inert, and the title's handler does nothing.
 */
const NO_SIGNATURE: Signature = {
  id: '',
  title: '',
  body: '',
  data: { templateName: DEFAULT_TEMPLATE },
};

/** Edits one signature for as long as it is there: another one needs another key. */
export function SignatureEditor({ signature, defaults, senders }: SignatureEditorProps) {
  const { id, title, body, data } = signature ?? NO_SIGNATURE;
  // The templates get this resolved copy, while the fields below show the data as it is stored, so
  // that people edit their own words.
  const resolved = ResolveSignatureData(data);
  // A missing value becomes an empty string. The template picker leaves the name out for raw HTML,
  // so templateName reaches changeData as '' and not as undefined.
  const change = (key: keyof SignatureData, value = '') => void changeData(id, key, value);
  return (
    <div className="signature-editor" inert={!signature}>
      <div className="signature-head">
        <input
          type="text"
          className="signature-title"
          aria-label={localized('Signature Name')}
          placeholder={localized('Name')}
          dir="auto"
          value={title}
          onChange={event =>
            signature && Actions.upsertSignature({ ...signature, title: event.target.value }, id)
          }
        />
        <SignatureAccountDefaultPicker signatureId={id} senders={senders} defaults={defaults} />
      </div>
      <section>
        <h6>{localized('Preview')}</h6>
        <SignaturePreview className="signature-preview" html={body} />
      </section>
      <SignatureTemplatePicker data={resolved} onChange={change} />
      {resolved.templateName ? (
        <section>
          <h6>{localized('Information')}</h6>
          <div className="signature-fields">
            {DataShape.map(({ key, label, placeholder }) => (
              <label key={key}>
                <span>{label}</span>
                <input
                  type="text"
                  dir="auto"
                  placeholder={placeholder}
                  value={data[key] ?? ''}
                  onChange={event => change(key, event.target.value)}
                />
              </label>
            ))}
          </div>
          {!Platform.isBrowser() && (
            <SignaturePhotoPicker
              id={id}
              data={data}
              resolvedURL={resolved.photoURL ?? ''}
              onChange={change}
            />
          )}
        </section>
      ) : (
        <section>
          <h6>{localized('Raw Source')}</h6>
          <textarea
            className="signature-source"
            aria-label={localized('Signature HTML')}
            spellCheck={false}
            dir="ltr"
            defaultValue={body}
            onChange={event => void changeHTML(id, event.target.value)}
          />
        </section>
      )}
    </div>
  );
}
SignatureEditor.displayName = 'SignatureEditor';
