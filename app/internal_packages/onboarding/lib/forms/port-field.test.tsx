// @vitest-environment jsdom
import { act, useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { Account } from '../../../../src/flux/models/account';
import { withChanges } from './account-fields';
import { PortField } from './port-field';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  StandardPorts: await import('../../../../src/services/server-settings/standard-ports'),
}));
afterEach(removeRendered);

let account: Account;

function Form() {
  const [current, setCurrent] = useState(
    new Account({ settings: { smtp_port: 465, smtp_security: 'SSL / TLS' } }),
  );
  account = current;
  return (
    <PortField
      protocol="smtp"
      account={current}
      errorFieldNames={[]}
      submitting={false}
      onFieldChange={changes => setCurrent(withChanges(current, changes))}
    />
  );
}

const connection = () => [account.settings.smtp_port, account.settings.smtp_security];

it('lets any port be typed, and gives each usual port its security', () => {
  const { container } = render(<Form />);
  const field = () => container.querySelector('input')!;
  const choose = (value: string) =>
    act(() => {
      const select = container.querySelector('select')!;
      select.value = value;
      select.dispatchEvent(new Event('change', { bubbles: true }));
    });
  /** Letter by letter, as a person does. */
  const type = (text: string) => {
    const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
    for (let length = 1; length <= text.length; length++) {
      act(() => {
        setValue.call(field(), text.slice(0, length));
        field().dispatchEvent(new Event('input', { bubbles: true }));
      });
    }
  };

  choose('587');
  expect(connection()).toEqual([587, 'STARTTLS']);
  choose('custom');
  expect(field().value).toBe('0');
  type('2525');
  expect(connection()).toEqual([2525, 'STARTTLS']);
  type('x');
  expect(field().value).toBe('x');
  expect(account.settings.smtp_port).toBeNaN();
  type('465');
  act(() => field().blur());
  expect(connection()).toEqual([465, 'SSL / TLS']);
  expect(field()).toBeNull();
});
