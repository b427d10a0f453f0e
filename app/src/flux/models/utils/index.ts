/** What the hub offers as `Utils`: small routines that models and features share. */
export { convertToModel, modelTypesReviver } from './model-json';
export type { ModelJSON } from './model-json';
export { generateContentId, generateTempId, isTempId } from './temporary-ids';
export { _isEqual, isEqual, isEqualReact } from './equality';
export { deepClone } from './deep-clone';
export { fastOmit, isHash, toSet } from './plain-objects';
export { overlapsBounds, range, rectVisibleInRect } from './spans';
export {
  emailHasCommonDomain,
  emailIsEquivalent,
  emailsHaveSameDomain,
  likelyNonHumanEmail,
  toEquivalentEmailForm,
} from './email-addresses';
export { commonDomains } from './common-domains';
export { commonlyCapitalizedSalutations } from './salutations';
export { encodeHTMLEntities, extractTextFromHtml } from './html-text';
export {
  escapeRegExp,
  hueForString,
  newSubject,
  snippetWithNewSubject,
  subjectWithPrefix,
  wordSearchRegExp,
} from './text-patterns';
export { shouldDisplayAsImage, showIconForAttachments } from './attachment-files';
export { imageNamed, useImageManifest } from './image-names';
export { waitFor } from './wait-for';
