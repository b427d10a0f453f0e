interface Text {
  readonly body: string;
  readonly plaintext?: boolean;
}

interface AttachedFile {
  readonly contentId?: string | null;
}

/** By which HTML shows a picture of its message, also as a background. A mere link to one shows nothing. */
const SHOWN_ID =
  /(?:\b(?:src|background)\s*=|\burl\()\s*(?:["']cid:([^"'<>]+)["']|cid:([^\s"'()<>]+))/gi;

export function contentIdsShownIn(html: string): ReadonlySet<string | null | undefined> {
  return new Set(Array.from(html.matchAll(SHOWN_ID), ([, quoted, bare]) => quoted ?? bare));
}

/** Whether the text shows the file, rather than have it beside. */
export function isInText({ contentId }: AttachedFile, { body, plaintext }: Text): boolean {
  return !plaintext && !!contentId && body.includes(`cid:${contentId}`);
}

/** Without pictures that came as parts of a message, unless these go along with the text. */
export function withoutLostPictures(html: string, files: readonly AttachedFile[]): string {
  const kept = new Set(files.map(({ contentId }) => contentId));
  return html.replace(/<img\b[^>]*>/gi, tag => {
    const contentId = /\ssrc="cid:([^"]*)"/i.exec(tag)?.[1];
    return contentId === undefined || kept.has(contentId) ? tag : '';
  });
}

/** The files that go along with a draft: pictures that were taken out of its text would still be attached. */
export function filesInUse<File extends AttachedFile>(
  draft: Text & { readonly files: readonly File[] },
): File[] {
  return draft.files.filter(file => draft.plaintext || !file.contentId || isInText(file, draft));
}
