/*
 * Builds the HTML of signatures from a person's data, in five layouts that differ in where the
 * picture, the rule and the contact lines stand. The templates are plain functions that return
 * elements, without hooks or state, so they can be turned into markup outside a React tree. Small
 * helpers leave out whatever has no content, and four of the layouts share GenericInfoBlock for
 * the contact lines. Signatures refer to a layout by its key in SIGNATURE_TEMPLATES, and
 * templateNamed leads from that name back to the function.
 */
import type { SignatureData } from 'quenby-exports';
import type { ReactElement, ReactNode } from 'react';
import { PrefixStyles, contactLines } from './contact-lines';
import { networkIcons } from './network-icons';
import { widthAndHeightForPhotoURL, type PhotoBox } from './photo-size';

/** Makes complete data into tables with inline styles: other mail programs know little else. */
export type SignatureTemplate = (data: SignatureData) => ReactElement;

const BOLD = { fontWeight: 'bold' };
/**
 * The margin keeps neighbours on a row apart, and a phone number is not broken across two lines.
 */
const ITEM = { marginRight: '8px', whiteSpace: 'nowrap' };

/**
 * An empty tint counts as none and gives gray, which is why this is not a test for undefined
 * alone.
 */
const ruleColor = ({ tintColor }: SignatureData) => tintColor || 'gray';

/**
 * Gives null for empty content, so that a missing field leaves no blank line in the signature.
 */
const line = (content: ReactNode, style?: Readonly<Record<string, string>>) =>
  content ? <div style={style}>{content}</div> : null;

const item = (content: ReactNode) => (content ? <span style={ITEM}>{content}</span> : null);

/**
 * The box limits the picture twice: through the attributes worked out from its address, and
 * through the style. Both come from the same box and have to stay in step.
 */
function photo({ photoURL }: SignatureData, box: PhotoBox) {
  if (!photoURL) return null;
  const style = { maxWidth: `${box.maxWidth}px`, maxHeight: `${box.maxHeight}px` };
  return <img src={photoURL} alt="" {...widthAndHeightForPhotoURL(photoURL, box)} style={style} />;
}

/** Beside the text, with room between them. It takes no more width than the picture needs. */
function photoCell(data: SignatureData, box: PhotoBox, space: string) {
  // Without a picture the cell stays, so that rows keep their number of columns, but it loses its
  // padding and the text is not pushed in.
  const paddingRight = data.photoURL ? space : undefined;
  const style = { verticalAlign: 'top', width: '1px', paddingRight };
  return <td style={style}>{photo(data, box)}</td>;
}

/** The ways to reach the person, and where else they are. */
export function GenericInfoBlock(
  data: SignatureData,
  prefixStyle: keyof typeof PrefixStyles,
): ReactElement {
  // The prefix style is the only thing that varies between the layouts that call this: A and C use
  // None, B uses Letter and D uses LetterWithSlash.
  const { email, phone, fax, address, website } = contactLines(data, PrefixStyles[prefixStyle]);
  return (
    <div>
      {line(email)}
      <div>
        {item(phone)}
        {item(fax)}
      </div>
      {line(address)}
      {line(website)}
      <div>
        {networkIcons(data, [
          ...(['facebook', 'linkedin', 'medium', 'github'] as const),
          ...(['youtube', 'twitter', 'instagram'] as const),
        ])}
      </div>
    </div>
  );
}

/**
 * The picture stands at the left in a box of 60 by 60. The rule is the top border of the contact
 * block, so it separates name and title from the rest.
 */
function SignatureA(data: SignatureData): ReactElement {
  const info = {
    fontSize: '0.9em',
    minWidth: '250px',
    maxWidth: '300px',
    marginTop: '4px',
    paddingTop: '4px',
    borderTop: `1px solid ${ruleColor(data)}`,
  };
  return (
    <table cellPadding="0" cellSpacing="0">
      <tbody>
        <tr>
          {photoCell(data, { maxWidth: 60, maxHeight: 60 }, '10px')}
          <td>
            {line(data.name)}
            {line(data.title)}
            <div style={info}>{GenericInfoBlock(data, 'None')}</div>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

/**
 * Name and title span both columns. The photo cell gets no padding of its own, because the contact
 * block already has 20 pixels on either side of its upright rule.
 */
function SignatureB(data: SignatureData): ReactElement {
  const info = {
    fontSize: '0.9em',
    whiteSpace: 'nowrap',
    marginLeft: '20px',
    paddingLeft: '20px',
    borderLeft: `2px solid ${ruleColor(data)}`,
  };
  return (
    <div>
      <table cellPadding="0" cellSpacing="0">
        <tbody>
          <tr>
            <td colSpan={2} style={{ paddingBottom: '15px' }}>
              {line(data.name, BOLD)}
              {line(data.title)}
            </td>
          </tr>
          <tr>
            {photoCell(data, { maxWidth: 200, maxHeight: 60 }, '0')}
            <td>
              <div style={info}>{GenericInfoBlock(data, 'Letter')}</div>
            </td>
          </tr>
        </tbody>
      </table>
    </div>
  );
}

/**
 * The title sits on the same line as the name, in the tint color, and is drawn only when there is
 * a name.
 */
function SignatureC(data: SignatureData): ReactElement {
  const { name, title } = data;
  const info = { fontSize: '0.9em', minWidth: '200px', maxWidth: '400px', marginTop: '4px' };
  return (
    <table cellPadding="0" cellSpacing="0">
      <tbody>
        <tr>
          {photoCell(data, { maxWidth: 200, maxHeight: 130 }, '20px')}
          <td>
            {name && (
              <div>
                <span style={BOLD}>{name}</span>
                {title && (
                  <span style={{ marginLeft: '15px', color: ruleColor(data) }}>{title}</span>
                )}
              </div>
            )}
            <div style={info}>{GenericInfoBlock(data, 'None')}</div>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

/**
 * A single column, with the picture between the title and the contact lines. The rule is the top
 * border of the title's line, so without a title there is none.
 */
function SignatureD(data: SignatureData): ReactElement {
  // Passed through line below, so that without a picture the 12 pixels above and below it
  // disappear as well.
  const picture = photo(data, { maxWidth: 200, maxHeight: 130 });
  const ruled = {
    marginTop: '3px',
    paddingTop: '3px',
    borderTop: `2px solid ${ruleColor(data)}`,
  };
  const info = { fontSize: '0.9em', minWidth: '250px', maxWidth: '300px', marginTop: '4px' };
  return (
    <table cellPadding="0" cellSpacing="0">
      <tbody>
        <tr>
          <td>
            {line(data.name, BOLD)}
            {line(data.title, ruled)}
            {line(picture, { paddingTop: '12px', paddingBottom: '12px' })}
            <div style={info}>{GenericInfoBlock(data, 'LetterWithSlash')}</div>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

/**
 * Does not use GenericInfoBlock: email, phone, fax and the icons share one row here, which runs
 * under both the picture and the name. The icons have their own order, and Instagram is not among
 * them.
 */
function SignatureE(data: SignatureData): ReactElement {
  const { email, phone, fax, address, website } = contactLines(data, PrefixStyles.None);
  const info = {
    fontSize: '0.9em',
    minWidth: '250px',
    maxWidth: '400px',
    marginTop: '10px',
    paddingTop: '4px',
    borderTop: `1px dashed ${ruleColor(data)}`,
  };
  return (
    <table cellPadding="0" cellSpacing="0">
      <tbody>
        <tr>
          {photoCell(data, { maxWidth: 60, maxHeight: 60 }, '10px')}
          <td>
            {line(data.name, BOLD)}
            {line(data.title)}
          </td>
        </tr>
        <tr>
          <td colSpan={2}>
            <div style={info}>
              <div>
                {item(email)}
                {item(phone)}
                {item(fax)}
                {networkIcons(
                  data,
                  ['facebook', 'medium', 'github', 'youtube', 'linkedin', 'twitter'],
                  { github: 'Github' },
                )}
              </div>
              <div>{website}</div>
              <div>{address}</div>
            </div>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

/** By the name that signatures keep. The first is for those whose template is unknown. */
export const SIGNATURE_TEMPLATES = {
  SignatureA,
  SignatureB,
  SignatureC,
  SignatureD,
  SignatureE,
} as const satisfies Record<string, SignatureTemplate>;

/**
 * Has to be a key of the table above. The editor also gives it to the blank signature that it
 * shows when there is none.
 */
export const DEFAULT_TEMPLATE = 'SignatureA';

/**
 * A missing or empty name gives undefined, as does an unknown one. Looking at own keys alone keeps
 * inherited names such as 'toString' from passing for templates, and makes the cast below hold.
 */
export function templateNamed(name: string | undefined): SignatureTemplate | undefined {
  return Object.hasOwn(SIGNATURE_TEMPLATES, name ?? '')
    ? SIGNATURE_TEMPLATES[name as keyof typeof SIGNATURE_TEMPLATES]
    : undefined;
}
