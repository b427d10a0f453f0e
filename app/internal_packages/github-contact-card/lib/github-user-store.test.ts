import { QuenbyStore } from 'quenby-store';
import { beforeEach, expect, it, vi } from 'vitest';
import GithubUserStore from './github-user-store';

const { people, fetchFromAnywhere } = vi.hoisted(() => ({
  people: { store: null as unknown as QuenbyStore, email: undefined as string | undefined },
  fetchFromAnywhere: vi.fn<(url: string) => Promise<Response>>(),
}));
vi.mock('quenby-exports', async () => {
  const { QuenbyStore: Store } = await import('quenby-store');
  people.store = Object.assign(new Store(), {
    focusedContact: () => (people.email ? { email: people.email } : null),
  });
  return { FocusedContactsStore: people.store, Platform: { fetchFromAnywhere } };
});

const repo = (id: number, stars: number) => ({ id, stargazers_count: stars });

beforeEach(() => {
  fetchFromAnywhere.mockReset();
  GithubUserStore.stopListeningToAll();
  GithubUserStore.follow();
});

function focus(email: string | undefined) {
  people.email = email;
  people.store.trigger();
}

const shown = () =>
  GithubUserStore.loading() ? 'loading' : GithubUserStore.profileForFocusedContact();

it('shows whom GitHub finds, with the most popular first, and asks once', async () => {
  fetchFromAnywhere
    .mockResolvedValueOnce(Response.json({ items: [{ login: 'ann' }, { login: 'other' }] }))
    .mockResolvedValueOnce(Response.json({ items: [repo(1, 2), repo(2, 9), repo(3, 2)] }));
  focus('ann+a&b@example.org');
  expect(shown()).toBe('loading');
  const ann = { login: 'ann', repos: [repo(2, 9), repo(1, 2), repo(3, 2)] };
  await vi.waitFor(() => expect(shown()).toEqual(ann));
  const [person, repos] = fetchFromAnywhere.mock.calls.map(([url]) => new URL(url).searchParams);
  expect(person!.get('q')).toBe('ann+a&b@example.org');
  expect(repos!.get('q')).toBe('user:ann');

  focus(undefined);
  expect(shown()).toBe(null);
  focus('ann+a&b@example.org');
  expect(shown()).toEqual(ann);
  expect(fetchFromAnywhere).toHaveBeenCalledTimes(2);
});

it('keeps late answers for those whom they are about', async () => {
  let answer!: (response: Response) => void;
  fetchFromAnywhere.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  focus('slow@example.org');
  fetchFromAnywhere.mockResolvedValueOnce(Response.json({ message: 'Slow down' }));
  focus('ben@example.org');
  await vi.waitFor(() => expect(shown()).toBe(false));
  answer(Response.json({ items: [] }));
  focus('slow@example.org');
  await vi.waitFor(() => expect(shown()).toBe(false));
});

it('asks again after a failure', async () => {
  fetchFromAnywhere.mockResolvedValueOnce(new Response('', { status: 403 }));
  focus('eve@example.org');
  await vi.waitFor(() => expect(GithubUserStore.error()).toBeInstanceOf(Error));
  expect(shown()).toBe(null);
  fetchFromAnywhere.mockResolvedValueOnce(Response.json({}));
  focus('eve@example.org');
  await vi.waitFor(() => expect(shown()).toBe(false));
  expect(GithubUserStore.error()).toBe(null);
});
