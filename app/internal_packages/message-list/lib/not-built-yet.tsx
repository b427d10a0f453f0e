/** Parts of the conversation view that nobody has built yet. They draw nothing. */

/** The bar that searches the conversation. */
export const FindInThread = () => null;

/** Beside the subject: expand all, print, light or dark, a window of its own. */
export const SubjectLineIcons = () => null;

/** Says which message one has dragged the scroll bar to. */
export const MessageListScrollTooltip = () => null;
