import { localized } from '../intl';
import type { MenuTemplate } from '../platform/context-menu';
import { editFocused } from '../platform/editing-bridge';
import { menuBridge } from '../platform/menu-bridge';
import { TEXT_INPUT } from './editing-commands';

/**
 * The menu of a text field. Where spelling is checked, Chromium shows its own instead: only that one knows
 * what a wrong word might have been.
 */
export function showMenuOfField(event: MouseEvent): void {
  const field = (event.target as Element).closest<HTMLElement>(TEXT_INPUT);
  if (!field || event.defaultPrevented) return;
  const isReadOnly = field.matches(':read-only');
  if (field.spellcheck && !isReadOnly) return;
  event.preventDefault();
  menuBridge.popupTemplate(menuOfText(!isReadOnly));
}

function menuOfText(canPaste: boolean): MenuTemplate {
  return [
    {
      label: localized('Cut'),
      enabled: document.queryCommandEnabled('cut'),
      click: () => editFocused('cut'),
    },
    {
      label: localized('Copy'),
      enabled: document.queryCommandEnabled('copy'),
      click: () => editFocused('copy'),
    },
    { label: localized('Paste'), enabled: canPaste, click: () => editFocused('paste') },
    {
      label: localized('Paste and Match Style'),
      enabled: canPaste,
      click: () => editFocused('pasteAndMatchStyle'),
    },
  ];
}
