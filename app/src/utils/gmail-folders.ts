/** Gmail keeps folders of its own below one of these names. Nobody can open them, nor make others like them there. */
export const GMAIL_CONTAINERS = ['[Gmail]', '[Google Mail]'];

/**
 * Whether the folder is one of Gmail's. There each folder is a label: one message lies in several, and nothing
 * leaves "All Mail" except for spam and trash.
 */
export function isOwnFolderOfGmail({ path }: { readonly path: string }): boolean {
  return GMAIL_CONTAINERS.some(name => path.startsWith(`${name}/`));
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
