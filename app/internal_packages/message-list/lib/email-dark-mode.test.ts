import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as Tested from './email-dark-mode';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/internal_packages/message-list/lib/email-dark-mode.ts');
});
afterAll(() => opened?.close());

/** In a dark window, whose text is light. */
function strategyFor(html: string, { isPlainText = false, style = '' } = {}) {
  return opened.page.evaluate(
    ([html, isPlainText, style]) => {
      document.body.setAttribute('style', `color: #eee; ${style}`);
      document.body.innerHTML = `<div id="inbox-html-wrapper">${html}</div>`;
      return tested.chooseEmailDarkStrategy(document, isPlainText as boolean);
    },
    [html, isPlainText, style] as const,
  );
}

const table = (color: string) =>
  `<table bgcolor="${color}" width="500" height="300"><tr><td>a</td></tr></table>`;

const page = (html: string) =>
  `<div class="message-page" style="background: #111; padding: 8px">${html}</div>`;

it.each([
  ['plain', 'nothing but text', '<p>a <a href="#">b</a></p>'],
  ['invert', 'a white newsletter', table('white')],
  ['native-dark', 'a dark newsletter', table('#101014')],
  ['invert', 'a light gradient', '<p style="background: linear-gradient(#fff, #eee)">a</p>'],
  ['native-dark', 'white text on a dark page', page('<p style="color: #fff">a</p>')],
  [
    'invert',
    'a white newsletter with a dark head',
    `<p style="background: #000">a</p>${table('white')}`,
  ],
  ['invert', 'dark text below a dark banner', `${table('#003366')}<p style="color: #333">a</p>`],
  ['invert', 'black text on nothing', '<p style="color: #000">a</p>'],
  ['invert', 'the colours of a signature', 'a <font color="#1f497d">b</font>'],
  ['native-dark', 'light text on nothing', '<p style="color: #fff">a</p>'],
  [
    'invert',
    'a veil that hides nothing',
    `<div style="background: rgba(0, 0, 0, 0.4)">${table('white')}</div>`,
  ],
])('chooses %j for %s', async (strategy, _message, html) => {
  expect(await strategyFor(html)).toBe(strategy);
});

it.each(['qz-invert', 'qz-native-dark', 'qz-plain-dark'])(
  'leaves links with %s the colours of their message',
  async name => {
    const colors = await opened.page.evaluate(name => {
      document.body.className = name;
      document.body.innerHTML = `<style>a { color: #111; } ${tested.DARK_RULES}</style>
        <style>.button a { color: #fff; }</style><a href="#">a</a><p class="button"><a href="#">b</a></p>`;
      return [...document.querySelectorAll('a')].map(link => getComputedStyle(link).color);
    }, name);
    expect(colors).toEqual([expect.not.stringMatching('17, 17, 17'), 'rgb(255, 255, 255)']);
  },
);

it.each(['qz-invert', 'qz-turned'])(
  'turns the colours with %s that have the names of a window’s, as word processors write them',
  async name => {
    const color = await opened.page.evaluate(name => {
      document.documentElement.style.colorScheme = 'dark';
      document.body.innerHTML = `<style>${tested.DARK_RULES}</style><p style="color: windowtext">a</p>`;
      document.body.className = name;
      const { color } = getComputedStyle(document.querySelector('p')!);
      document.documentElement.style.colorScheme = document.body.className = '';
      return color;
    }, name);
    expect(color).toBe('rgb(0, 0, 0)');
  },
);

it.each([
  ['stands beside its page', '<table align="left" height="30000">'],
  ['is longer than its box', '<div style="height: 100px"><table height="30000">'],
])('shows the end of a newsletter that %s', async (_manner, beginning) => {
  const shown = await opened.page.evaluate(beginning => {
    document.body.className = 'qz-invert';
    document.body.innerHTML = `<style>${tested.DARK_RULES}</style>${beginning}<tr><td valign="bottom"><p>End`;
    const end = document.querySelector('p')!;
    end.scrollIntoView();
    const { x, y } = end.getBoundingClientRect();
    const found = document.elementFromPoint(x + 5, y + 5);
    document.body.className = '';
    return found === end;
  }, beginning);
  expect(shown).toBe(true);
});

it('turns only the white letter on a dark page', async () => {
  const logo = '<img alt="Hats" style="background: #ddd">';
  const letters = `${logo}${table('white')}<div style="background: #222">${table('#eee')}</div>`;
  expect(await strategyFor(page(`${letters}<p style="background: #003">a</p>`))).toBe(
    'native-dark',
  );
  const turned = await opened.page.evaluate(() => {
    tested.turnLightParts(document);
    return [...document.querySelectorAll('.qz-turned')].map(part => part.getAttribute('bgcolor'));
  });
  expect(turned).toEqual(['white', '#eee']);
});

it('takes the colour of the whole page for granted', async () => {
  expect(await strategyFor(table('white'), { style: 'background: #111' })).toBe('native-dark');
  expect(await strategyFor(table('white'), { isPlainText: true })).toBe('plain');
});
