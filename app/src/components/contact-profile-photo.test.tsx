// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { Contact } from '../flux/models/contact';
import { ContactProfilePhoto } from './contact-profile-photo';

afterEach(removeRendered);

const contact = new Contact({ name: 'Ann Lee', email: ' Ann@Example.org' });

it('asks for the picture by a digest of the address, and shows the initials below it', async () => {
  const { container } = render(<ContactProfilePhoto contact={contact} />);
  const layers = () => [...container.querySelectorAll<HTMLElement>('.layer')];
  expect(layers().map(({ textContent }) => textContent)).toEqual(['AL']);
  await vi.waitFor(async () => {
    await act(() => new Promise(resolve => setTimeout(resolve, 50)));
    expect(layers()).toHaveLength(2);
  });
  const { backgroundImage } = layers()[0]!.style;
  const digest = '438c4c7afe600cdf1e455c369bec76dc970fc8ca463447c7b387a347f3c79331';
  expect(backgroundImage).toContain(`/avatar/${digest}/?s=88`);
});

it('prefers the picture that the address book has', () => {
  const photo = (
    <ContactProfilePhoto contact={contact} avatar="https://example.org/a.png" loading />
  );
  const { container } = render(photo);
  expect(container.querySelector('img')!.src).toBe('https://example.org/a.png');
  expect(container.textContent).toBe('');
});
