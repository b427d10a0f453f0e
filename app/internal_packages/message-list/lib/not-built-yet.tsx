/** Parts of the conversation view that nobody has built yet. They draw nothing. */

/** Beside the subject: expand all, print, light or dark, a window of its own. */
export const SubjectLineIcons = () => null;
