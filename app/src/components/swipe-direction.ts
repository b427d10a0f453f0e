import { askApplication } from '../platform/application-requests';
import { isMac } from '../platform/current-platform';

let isInverted = false;

// The web engine does not tell which way the content moves when the person has turned that round.
if (isMac()) {
  void askApplication('system:scrolls-naturally').then(answer => (isInverted = answer));
}

/** Whether a swipe's wheel events point away from where the fingers go. */
export function isSwipeInverted(): boolean {
  return isInverted;
}
