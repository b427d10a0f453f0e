/**
 * Gives the subject the focus whenever it would be nowhere: the list below an opened conversation has lost
 * it, or what had it is gone, such as a draft that has been sent. Screen readers would fall silent then, and
 * Tab would begin at the window's top.
 */
export function catchFocus(subject: HTMLElement | null) {
  if (!subject) return;
  const takeLostFocus = () => {
    const focused = document.activeElement;
    const isLost = !focused || focused === document.body || focused.closest('[inert]');
    if (isLost) subject.focus({ preventScroll: true });
  };
  takeLostFocus();
  // On its way from one control to the next, the focus is nowhere for a moment.
  const takeSoon = () => void setTimeout(takeLostFocus);
  const conversation = subject.closest('.message-list-region')!;
  conversation.addEventListener('focusout', takeSoon);
  return () => conversation.removeEventListener('focusout', takeSoon);
}
