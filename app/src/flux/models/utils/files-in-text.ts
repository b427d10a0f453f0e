interface Text {
  readonly body: string;
  readonly plaintext?: boolean;
}

interface AttachedFile {
  readonly contentId?: string | null;
}

/** Whether the text shows the file, rather than have it beside. */
export function isInText({ contentId }: AttachedFile, { body, plaintext }: Text): boolean {
  return !plaintext && !!contentId && body.includes(`cid:${contentId}`);
}

/** The files that go along with a draft: pictures that were taken out of its text would still be attached. */
export function filesInUse<File extends AttachedFile>(
  draft: Text & { readonly files: readonly File[] },
): File[] {
  return draft.files.filter(file => draft.plaintext || !file.contentId || isInText(file, draft));
}
