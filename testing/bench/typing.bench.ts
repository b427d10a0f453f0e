/**
 * Typing in a reply above a very long quoted message: from each key to the picture that shows it. A
 * screen shows a new one every 16 ms.
 */
import type * as EditorPage from '../pages/editor';
import { openThemedPage } from '../style-page';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

const PARAGRAPHS = 3000;
const quoted = Array.from(
  { length: PARAGRAPHS },
  (_, number) =>
    `<p>Paragraph ${number} of the message, with some words and <a href="http://x.org">a link</a>.</p>`,
);
const reply = `<br><br><div class="gmail_quote_attribution">On Monday, Ann wrote:</div><blockquote class="gmail_quote">${quoted.join('')}</blockquote>`;

const { page, useTheme, close } = await openThemedPage('testing/pages/editor.tsx');
await useTheme('ui-light');
// The loader of this program names all functions, also those that run in the page.
await page.addScriptTag({ content: 'var __name = each => each' });

const opened = await page.evaluate(async html => {
  const start = performance.now();
  tested.show(html);
  while (!tested.shown.handle) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}, reply);
print('editor: a reply to 3,000 paragraphs opens', [opened]);

await page.evaluate(() => {
  tested.shown.handle!.focus();
  const delays: number[] = [];
  Object.assign(globalThis, { delays });
  const { port1, port2 } = new MessageChannel();
  const pressed: number[] = [];
  // Told right after the frame has been drawn.
  port1.onmessage = () => delays.push(performance.now() - pressed.shift()!);
  document.addEventListener('keydown', ({ timeStamp }) => {
    pressed.push(timeStamp);
    requestAnimationFrame(() => port2.postMessage(null));
  });
});
await page.waitForTimeout(2000);

for (const [name, keys] of [
  ['a letter', [...'typing above a long quote, as quickly as people do']],
  ['a new line', Array.from({ length: 10 }, () => 'Enter')],
] as const) {
  for (const key of keys) await page.keyboard.press(key, { delay: 60 });
  await page.waitForTimeout(300);
  const delays = await page.evaluate(() => {
    const { delays } = globalThis as unknown as { delays: number[] };
    return delays.splice(0);
  });
  print(`editor: ${name} above 3,000 quoted paragraphs`, delays);
}
await close();

function print(name: string, delays: readonly number[]) {
  const sorted = delays.toSorted((a, b) => a - b);
  const at = (share: number) =>
    Math.round(sorted[Math.floor((sorted.length - 1) * share)]! * 10) / 10;
  console.log(JSON.stringify({ name, milliseconds: at(0.5), slowest: at(0.95) }));
}
