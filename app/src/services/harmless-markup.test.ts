// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { harmlessMarkup } from './harmless-markup';

const color = `${'color-mix(in srgb, '.repeat(40)}red${')'.repeat(40)}`;

const fonts = Array.from({ length: 300 }, (_, index) => `<font color="${index}">`).join('');

it.each([
  '<p style="color: red">style = "a" :-(((((((((</p><input value="((">',
  '<style>p { color: red }</style><signature id="a"><p>Ann</p></signature>',
])('leaves %j as it is', html => {
  expect(harmlessMarkup(html)).toBe(html);
});

it.each([
  ['a style', `<p style="color: ${color}">a</p>`],
  ['one behind another', `<p style-unread="color: red" style="color: ${color}">a</p>`],
  ['a sheet in front', `<style>p { color: ${color} }</style><p>a</p>`],
  ['a template', `<template><p style="color: ${color}"></template><p>a</p>`],
  ['elements in elements', '<b>'.repeat(2000)],
  ['formats that each paragraph would repeat', `<p>${fonts}b</p>${'<p>c'.repeat(3000)}`],
])('leaves nothing of %s that could hold up the window', (_, html) => {
  const read = new DOMParser().parseFromString(harmlessMarkup(html), 'text/html');
  expect(read.documentElement.innerHTML).not.toContain('color-mix');
  expect(read.querySelectorAll('b, font').length).toBeLessThan(1100);
});
