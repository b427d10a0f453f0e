import { Fragment, type ReactElement } from 'react';
import { beforeEach, describe, expect, it } from 'vitest';
import {
  applyBrowserLocalizations,
  getAvailableLanguages,
  getCurrentLocale,
  initializeLocalization,
  isRTL,
  leadsToOtherTexts,
  localized,
  seedBrowserLangs,
} from './intl';
import { localizedReactFragment } from './intl/localized-react-fragment';
import type { InterfaceLanguages } from './platform/app-boot';

const texts = {
  en: {},
  ar: { Inbox: 'الوارد' },
  pt: { Trash: 'Lixo', Send: 'Enviar', '%1$@ of %2$@': '%2$@ – %1$@' },
  'pt-BR': {
    Trash: 'Lixeira',
    'Archive [folder]': 'Arquivo',
    'About Pellamy': 'Sobre o Pellamy Pro',
  },
};

function start(languages: Partial<InterfaceLanguages> = {}) {
  const codes = [...Object.keys(texts), 'en-gb'];
  initializeLocalization({ systemLocale: 'pt-BR', chosen: '', codes, texts, ...languages });
}

beforeEach(() => start());

describe('the choice of the language', () => {
  it.each([
    ['pt-BR', '', 'pt-BR', false],
    ['en-GB', '', 'en-GB', false],
    ['ar-EG', '', 'en-US', false], // nobody has checked these texts: only for those who ask
    ['en-GB', 'es_419', 'es-419', false],
    ['en-GB', 'ar', 'ar', true],
    ['en-GB', 'ae', 'ae', false], // right to left, but there are no texts
  ])('of a system in %s with %j chosen is %s', (systemLocale, chosen, locale, isRightToLeft) => {
    start({ systemLocale, chosen });
    expect([getCurrentLocale(), isRTL]).toEqual([locale, isRightToLeft]);
  });

  it('is offered with what the system leads to', () => {
    start({ systemLocale: 'en-GB', chosen: 'pt-BR' });
    const { current, automatic, verified, experimental } = getAvailableLanguages();
    expect(current).toEqual({ key: 'pt-BR', name: 'Brazilian Portuguese' });
    expect(automatic).toEqual({ key: 'en', name: 'English' });
    expect(verified).toHaveLength(18);
    expect(experimental).toEqual([
      { key: 'ar', name: 'Arabic' },
      { key: 'en-gb', name: 'en-gb' },
    ]);
  });

  it.each([
    ['', '', false],
    ['', 'pt-BR', false], // the system's own
    ['', 'pt', true],
    ['en-gb', 'en-gb', false],
    ['en-gb', 'en', true],
    ['en', 'en-US', false], // has no texts of its own
  ])('with %j running asks for a restart after %j: %s', (running, chosen, needsRestart) => {
    start({ chosen: running });
    expect(leadsToOtherTexts(chosen)).toBe(needsRestart);
  });

  it('can be made by the browser build, which fetches the texts', () => {
    start({ codes: [] });
    seedBrowserLangs(['fr', 'he', 'he'], 'he-IL');
    applyBrowserLocalizations('he-IL', { Send: 'a', Trash: 'b' }, { Trash: 'c' });
    expect([localized('Send'), localized('Trash'), isRTL]).toEqual(['a', 'c', true]);
    const hebrew = { key: 'he', name: 'Hebrew' };
    expect(getAvailableLanguages()).toMatchObject({ automatic: hebrew, experimental: [hebrew] });
    expect(leadsToOtherTexts('')).toBe(false);
  });
});

describe('localized', () => {
  it.each([
    ['Trash', [], 'Lixeira'], // the region's word before the language's
    ['Send', [], 'Enviar'],
    ['Unknown', [], 'Unknown'],
    ['Archive [folder]', [], 'Arquivo'],
    ['Send [as a noun]', [], 'Enviar'], // no other word
    ['Unknown [person]', [], 'Unknown'],
    ['constructor', [], 'constructor'],
    ['About Quenby', [], 'Sobre o Quenby'], // written under the former name
    ['%1$@ of %2$@', [3, 10], '10 – 3'],
    ['%@ others', [5], '5 others'],
    ['%@ others', [], '%@ others'],
    ['%@ and %@', ['%@', '$& costs $1'], '%@ and $& costs $1'],
    ['%@', ['Pellamy'], 'Quenby'],
  ])('fills %j with %j', (text, values, filled) => {
    expect(localized(text, ...values)).toBe(filled);
  });

  it.each([
    ['ann@example.com (Ann)', '\u2068ann@example.com (Ann)\u2069'],
    ['الوارد', 'الوارد'],
    ['10:30 - 11:00', '10:30 - 11:00'], // read like the text around it
    ['', ''],
  ])('keeps %j together in a text from right to left', (value, shown) => {
    start({ chosen: 'ar' });
    expect(localized('Inbox (%@)', value)).toBe(`Inbox (${shown})`);
    const fragment = localizedReactFragment('(%@)', value) as ReactElement<any>;
    expect(fragment.props.children).toEqual(['(', shown, ')']);
  });
});

describe('localizedReactFragment', () => {
  it('puts views between the pieces of the text, as they are', () => {
    const text = 'Enable read receipts %@ or link tracking %@ to see notifications here.';
    const fragment = localizedReactFragment(text, 'Pellamy', 2) as ReactElement<any>;
    expect(fragment.type).toBe(Fragment);
    expect(fragment.props.children).toEqual([
      'Enable read receipts ',
      'Pellamy',
      ' or link tracking ',
      2,
      ' to see notifications here.',
    ]);
    const turned = localizedReactFragment('%1$@ of %2$@', 'a', 'b') as ReactElement<any>;
    expect(turned.props.children).toEqual(['b', ' – ', 'a']);
    expect(localizedReactFragment('Send')).toBe('Enviar');
  });
});
