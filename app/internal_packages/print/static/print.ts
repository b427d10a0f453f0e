/** Runs at the end of the page that a print window shows. */
import { letterOfKey } from '../../../src/platform/letter-of-key';
import {
  layOutMessages,
  printWithoutWaiting,
  type PrintedMessages,
} from '../../../src/services/printing/laid-out-messages';

declare global {
  var printMessages: PrintedMessages;
  /** From the program around the window. It wants a text to be called. */
  function printToPDF(_: string): void;
}

const HEIGHT_WITH_NOTE = '90px';

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const named = (id: string) => document.getElementById(id)!;

if (document.querySelector('.message-item-wrap.collapsed, .minified-bundle')) {
  named('print-note').hidden = false;
  named('print-header-spacing').style.height = HEIGHT_WITH_NOTE;
}

const look = all('[source-path*="email-frame.less"]')
  .map(({ textContent }) => textContent)
  .join('\n')
  .replaceAll('.ignore-in-parent-frame', '');
const isReady = layOutMessages(document, printMessages, look);

/** Once the click is over: Chromium's dialog holds everything up. */
const onClick = (id: string, act: () => void) =>
  named(id).addEventListener('click', () => void isReady.then(() => setTimeout(act)));
onClick('print-button', () => printWithoutWaiting(window));
onClick('print-pdf-button', () => printToPDF(''));
named('close-button').addEventListener('click', () => close());
addEventListener('keydown', event => {
  const isCommand = event.ctrlKey || event.metaKey;
  if (isCommand && letterOfKey(event) === 'P') named('print-button').click();
});
