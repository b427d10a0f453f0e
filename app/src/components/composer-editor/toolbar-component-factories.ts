/** What plug-ins build their section of the toolbar with, and the changes that it makes. */
export { BuildColorPicker } from './toolbar/color-picker';
export { BuildFontPicker } from './toolbar/font-picker';
export { BuildMarkButtonWithValuePicker } from './toolbar/mark-value-picker';
export { BuildToggleButton, type ToggleButton } from './toolbar/toggle-button';
export {
  applyValueForMark,
  expandSelectionToRangeOfMark,
  getActiveValueForMark,
  removeMarksOfTypeInRange,
  safeActiveMarks,
} from './mark-changes';
