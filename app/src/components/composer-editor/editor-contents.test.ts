import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as EditorPage from '../../../../testing/pages/editor';
import type { GrammarIssue } from './grammar-check-plugins';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

let module: PageModule;
let page: Page;
beforeAll(async () => {
  module = await openPageModule('testing/pages/editor.tsx');
  ({ page } = module);
  page.setDefaultTimeout(5000);
});
afterAll(() => module.close());

const html = () => page.evaluate(() => tested.writtenHTML());

const draft = { headerMessageId: 'd', files: [{ id: 'f', filename: 'a.png', contentId: 'cid1' }] };

async function open(text: string) {
  await page.evaluate(
    ([each, files]) => tested.show(each, {}, { propsForPlugins: { draft: files as never } }),
    [text, draft] as const,
  );
  await page.waitForFunction(() => tested.shown.handle);
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.waitForFunction(() => tested.shown.editor!.value.isFocused);
}

describe('what cannot be edited', () => {
  const table = (picture: string) =>
    `<table background="http://x/b.png"><tbody><tr><td style="background:url(http://x/c.png)">${picture}</td></tr></tbody></table>`;

  it('tells the sender of a quoted message nothing, and is sent on as it was', async () => {
    const asked: string[] = [];
    page.on('request', request => void asked.push(request.url()));
    const quoted = table('<img src="http://x/a.png"><img srcset="http://x/d.png 2x">t');
    await open(`<blockquote>${quoted}</blockquote>`);
    expect(await page.locator('.uneditable-content').innerText()).toBe('t');
    expect(asked).toEqual([]);
    for (const name of ['a', 'b', 'c', 'd']) expect(await html()).toContain(`http://x/${name}.png`);
  });

  it('goes as a whole when its cross is pressed', async () => {
    await open(`a${table('t')}b`);
    await page.locator('.uneditable-remove').dispatchEvent('click');
    await expect.poll(html).toBe('<div>a</div><div>b</div>');
  });
});

describe('a picture of the draft', () => {
  it('stands at the caret, but not in the line that announces the quote', async () => {
    await open('<div>a</div><div class="gmail_quote_attribution">On Monday</div>');
    await page.evaluate(() => tested.shown.handle!.insertInlineAttachment({ contentId: 'cid1' }));
    await page.keyboard.type('b');
    expect(await html()).toMatch(/^<div>a<img alt="" src="cid:cid1"\/>b<\/div><div class/);
    expect(await page.locator('.file-preview img').getAttribute('src')).toBe(
      'quenby://attachment/f',
    );
  });

  it('stands where it was pasted when it comes later than the next words', async () => {
    await open('a');
    await page.evaluate(() => {
      const { editor, handle } = tested.shown;
      const paste = () => handle!.placeOfNextPicture()!;
      const places = [paste(), paste()];
      editor!.insertText('b');
      places.push(paste());
      editor!.insertText('c');
      for (const [index, place] of places.entries()) {
        handle!.insertInlineAttachment({ contentId: `p${index}` }, place);
      }
    });
    await page.keyboard.type('d');
    const text = (await html()).replace(/<img alt="" src="cid:(p\d)"\/>/g, '[$1]');
    expect(text).toBe('<div>a[p0][p1]b[p2]cd</div>');
  });

  it.each([
    ['b', 'nobody', /^<div>a<\/div><div>b<img[^>]*><\/div><div>c<\/div><blockquote/],
    ['b', 'somebody', /^<div>a<\/div><div>b<img[^>]*><\/div><div>cx<\/div><blockquote/],
    // Beside the text
    ['', 'nobody', /^<div>a<\/div><div>b<\/div><div>c<img[^>]*><\/div><blockquote/],
    ['', 'somebody', /^<div>a<\/div><div>b<\/div><div>c<img[^>]*>x<\/div><blockquote/],
  ])(
    'stands where it is dropped: %j, while %s has been in the text',
    async (line, writer, written) => {
      const text = '<div>a</div><div>b</div><div>c</div><blockquote>d</blockquote>';
      await page.evaluate(each => tested.show(each), text);
      if (writer === 'somebody') {
        await page.evaluate(() => tested.shown.handle!.focusEndReplyText());
        await page.waitForFunction(() => tested.shown.editor!.value.isFocused);
      }
      const target = line
        ? page.locator('[data-slate-editor]').getByText(line)
        : page.locator('body');
      const { x, y, height } = (await target.boundingBox())!;
      await target.evaluate(
        (element, [clientX, clientY]) => {
          const { handle } = tested.shown;
          const event = new DragEvent('drop', { clientX, clientY });
          element.dispatchEvent(event);
          handle!.insertInlineAttachment(
            { contentId: 'p' },
            handle!.placeOfNextPicture(event as never),
          );
        },
        [x + 1, y + height / 2] as const,
      );
      if (writer === 'somebody') await page.keyboard.type('x');
      expect(await html()).toMatch(written);
    },
  );

  it('is kept when the draft has no such file', async () => {
    await open('<img src="cid:gone" width="40">');
    expect(await page.locator('[data-slate-editor] img').count()).toBe(0);
    expect(await html()).toBe('<div><img alt="" src="cid:gone" width="40"/></div>');
  });
});

describe('a field of a template', () => {
  const field = (name: string) => `<span data-tvar="${name}">x</span>`;

  it('is reached with Tab, and makes room for what is typed', async () => {
    await open(`a ${field('one')}, ${field('two')}.`);
    await page.keyboard.press('Control+Home');
    for (const key of ['Tab', 'Tab', 'Shift+Tab']) await page.keyboard.press(key);
    await page.keyboard.type('Ann');
    await page.keyboard.press('Tab');
    expect(await page.locator('.template-variable.selected').innerText()).toContain('two');
    await page.keyboard.press('Backspace');
    expect(await html()).toBe('<div>a Ann, .</div>');
  });

  it.each([
    [
      'an input method',
      async () => {
        const input = await page.context().newCDPSession(page);
        const key = { key: 'Process', windowsVirtualKeyCode: 229 };
        await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
        const end = { selectionStart: 1, selectionEnd: 1 };
        await input.send('Input.imeSetComposition', { text: 'あ', ...end });
        await input.send('Input.insertText', { text: '安' });
      },
    ],
    [
      'the clipboard',
      () =>
        page.evaluate(() => {
          const clipboardData = new DataTransfer();
          clipboardData.setData('text/plain', '安');
          const event = { clipboardData, bubbles: true, cancelable: true };
          document.activeElement!.dispatchEvent(new ClipboardEvent('paste', event));
        }),
    ],
  ])('makes room for a word from %s', async (_, write) => {
    await open(`a ${field('one')}.`);
    await page.keyboard.press('Control+Home');
    await page.keyboard.press('Tab');
    await write();
    await expect.poll(html).toBe('<div>a 安.</div>');
  });
});

it('opens a link only with a key held', async () => {
  await open('<a href="http://example.org">there</a>');
  const link = page.locator('.link');
  await link.click();
  await link.click({ modifiers: ['Control'] });
  const opened = await page.evaluate(() => tested.shown.openedLinks);
  expect(opened).toEqual([{ href: 'http://example.org', metaKey: false }]);
});

it('offers emoji only while somebody writes', async () => {
  await open('');
  await page.keyboard.type(':tad');
  const offered = page.locator('.emoji-picker');
  await offered.waitFor();
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await expect.poll(() => offered.count()).toBe(0);
});

describe('grammar', () => {
  const issue: GrammarIssue = {
    offset: 0,
    length: 5,
    message: 'Two words are one.',
    shortMessage: 'Spelling',
    replacements: ['into', 'onto'],
    ruleId: 'R',
    category: 'GRAMMAR',
  };

  /** A check that finds the same in every text that it is given. */
  const startChecking = () =>
    page.evaluate(found => {
      const dirty = new Map<string, string>();
      const results = new Map<string, { text: string; errors: GrammarIssue[] }>();
      const checked: string[] = [];
      Object.assign(globalThis, { checked });
      tested.GrammarCheckPluginAPI.setGrammarCheckStore({
        isEnabled: () => true,
        markDirty: (_draft, key, text) => void dirty.set(key, text),
        clearBlock: (_draft, key) => void results.delete(key),
        hasDirtyBlocks: () => dirty.size > 0,
        async checkDirtyBlocks() {
          for (const [key, text] of dirty) {
            checked.push(text);
            results.set(key, {
              text,
              errors: text.includes('in to') ? [{ ...found, offset: text.indexOf('in to') }] : [],
            });
          }
          dirty.clear();
          return true;
        },
        allErrorsForDraft: () => results,
        dismissRule: () => {},
      });
    }, issue);

  it('underlines what is wrong once somebody pauses, and writes the better word', async () => {
    await startChecking();
    await open('<div>other</div><div>.</div>');
    await page.keyboard.press('Backspace');
    await page.keyboard.type('a in to b');
    const underlined = page.locator('.grammar-error');
    await expect.poll(() => underlined.allInnerTexts()).toEqual(['in to']);
    expect(await html()).toContain('a in to b');
    const checked = await page.evaluate(() => (globalThis as any).checked as string[]);
    expect(checked.filter(text => text === 'other')).toHaveLength(1);

    // It moves along with the text around it.
    await page.keyboard.press('Home');
    await page.keyboard.type('x');
    expect(await underlined.allInnerTexts()).toEqual(['in to']);
    for (let step = 0; step < 3; step++) await page.keyboard.press('ArrowRight');
    await page.locator('.grammar-replacements button', { hasText: 'into' }).click();
    expect(await html()).toContain('xa into b');
    await page.evaluate(() => tested.GrammarCheckPluginAPI.clearAllGrammarDecorations());
    await expect.poll(() => underlined.count()).toBe(0);
  });
});
