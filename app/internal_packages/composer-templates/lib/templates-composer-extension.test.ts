/*
 * Feeds three draft bodies to the check before sending: a field's markup and the older empty code
 * mark must give a warning, while the same attribute typed as plain text beside a filled code
 * element must not.
 */
import { Message } from 'quenby-exports';
import { expect, it, vi } from 'vitest';
import { TemplatesComposerExtension } from './templates-composer-extension';

vi.mock('quenby-exports', () => ({
  ComposerExtension: class {},
  Message: class {
    body = '';
  },
  localized: (text: string) => text,
}));

it.each([
  ['Dear <span data-tvar="name" class="template-variable">name</span>,', true],
  ['Dear <code class="var empty">name</code>,', true],
  ['Dear Ben, data-tvar="name" marks a <code>field</code>', false],
])('asks before it sends %j: %j', (body, isAsking) => {
  const draft = Object.assign(new Message(), { body });
  const warnings = TemplatesComposerExtension.warningsForSending({ draft });
  expect(warnings.length > 0).toBe(isAsking);
});
