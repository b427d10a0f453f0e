/*
 * Checks the order of extensions, their removal, the gathered notice to listeners and the refusal
 * of unfit values. Each test has a registry of its own on fake timers, since notices come only
 * after a delay.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { Registry } from './extension-registry';

let registry: Registry;
beforeEach(() => {
  vi.useFakeTimers();
  registry = new Registry('Composer');
});

it('keeps the most important extensions first, and the others in their order', () => {
  const told = vi.fn();
  registry.listen(told);
  const [plain, urgent] = [{ name: 'plain' }, { name: 'urgent' }];
  // A class brings its own `name`, so it passes as an extension without further properties.
  class Signature {}
  registry.register(plain).register(urgent, { priority: 5 }).register(Signature, { priority: 5 });
  expect(registry.extensions()).toEqual([urgent, Signature, plain]);
  registry.unregister(urgent);
  // Removal goes by identity: another object of the same name leaves `plain` where it is.
  registry.unregister({ name: 'plain' });
  expect(registry.extensions()).toEqual([Signature, plain]);
  // Five changes lie behind this one notice.
  vi.runAllTimers();
  expect(told).toHaveBeenCalledOnce();
});

it.each([
  [undefined, 'Composer.register requires a valid extension object'],
  [['a list'], 'defined by ComposerExtension'],
  ['a text', 'Composer.register requires a valid extension object'],
  [{}, 'Composer.register requires a `name` property'],
  [{ name: 'known' }, 'requires each extension to have a unique name'],
])('refuses %j', (extension, fault) => {
  registry.register({ name: 'known' });
  expect(() => registry.register(extension as never)).toThrow(fault);
  expect(registry.extensions()).toHaveLength(1);
});
