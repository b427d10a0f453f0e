/** Gmail keeps folders of its own below one of these names. Nobody can open them, nor make others like them there. */
export const GMAIL_CONTAINERS = ['[Gmail]', '[Google Mail]'];

/**
 * Whether the folder is one of Gmail's. There each folder is a label: one message lies in several, and nothing
 * leaves "All Mail" except for spam and trash.
 */
export function isOwnFolderOfGmail({ path }: { readonly path: string }): boolean {
  return GMAIL_CONTAINERS.some(name => path.startsWith(`${name}/`));
}

/**
 * Whether the person hides Gmail's trash from mail programs. A label stands in for it then, and nothing that lies there
 * can be deleted for good.
 *
 * @param folders those of one account. Who has left Gmail with a copying program may have single ones of its folders.
 */
export function isGmailTrashHidden(
  folders: readonly { readonly role: string; readonly path: string }[],
): boolean {
  const isGmails = (role: string) =>
    folders.some(folder => folder.role === role && isOwnFolderOfGmail(folder));
  return isGmails('sent') && !isGmails('trash');
}

interface MaybeDraft {
  readonly draft: boolean;
  readonly folder?: { readonly role: string; readonly path: string } | undefined;
}

/**
 * Whether it is what another program has replaced or sent: Gmail goes on keeping that among all mail, with its mark as
 * a draft. Elsewhere, drafts in such a folder may lie nowhere else.
 */
export function isFormerDraft({ draft, folder }: MaybeDraft): boolean {
  return folder?.role === 'all' && isOwnFolderOfGmail(folder) && draft;
}
