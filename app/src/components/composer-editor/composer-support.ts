/** What owners of an editor need for the texts that they keep. */
export * as Conversion from './conversion';
export * as BaseBlockPlugins from './base-block-plugins';
export { pictureWithin } from './copied-pictures';
export type { LiveEditor } from './document-model';
export type { EditorChange, EditorValue } from './editor-value';
export { FRAGMENT_TYPE } from './clipboard';
export { leavesTextAlone } from './editor-value';
export { isRightToLeft } from '../../utils/right-to-left';
export { hasTemplateField } from './template-fields';
