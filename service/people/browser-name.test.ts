import { expect, it } from 'vitest';
import { browserName } from './browser-name';

const ENGINE = 'AppleWebKit/537.36 (KHTML, like Gecko)';

it.each([
  [`(Linux; Android 10; K) ${ENGINE} Chrome/140.0.0.0 Mobile Safari/537.36`, 'Chrome, Android'],
  [`(Windows NT 10.0) ${ENGINE} Chrome/140.0.0.0 Safari/537.36 Edg/140.0.0.0`, 'Edge, Windows'],
  ['(X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0', 'Firefox, Linux'],
  [
    '(iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 Version/18.5 Safari/604.1',
    'Safari, iPhone',
  ],
])('recognises %s', (rest, name) => {
  expect(browserName(`Mozilla/5.0 ${rest}`)).toBe(name);
});
