import { FocusedContactsStore, Platform } from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';

const API = 'https://api.github.com';

export interface Repository {
  readonly id: number;
  readonly full_name: string;
  readonly html_url: string;
  readonly stargazers_count: number;
}

export interface Profile {
  readonly login: string;
  readonly html_url: string;
  /** With the most stars first. */
  readonly repos: readonly Repository[];
}

interface SearchAnswer<Item> {
  readonly items?: readonly Item[];
  /** What the service has to say about the request. */
  readonly message?: string;
}

/** Looks up who the person beside the conversation is on GitHub, by address and once for each. */
class GithubUserStore extends QuenbyStore {
  /** False for those that GitHub does not know. */
  private readonly profiles = new Map<string, Profile | false>();
  private readonly lookups = new Set<string>();
  private address: string | undefined;
  private failure: unknown = null;

  follow(): void {
    this.listenTo(FocusedContactsStore, this.focusChanged);
  }

  /** Null as long as nothing is known. */
  profileForFocusedContact(): Profile | false | null {
    return this.profiles.get(this.address ?? '') ?? null;
  }

  loading(): boolean {
    return this.lookups.has(this.address ?? '');
  }

  /** Why the last lookup for this person has failed. */
  error(): unknown {
    return this.failure;
  }

  private focusChanged(): void {
    this.address = FocusedContactsStore.focusedContact()?.email;
    this.failure = null;
    const { address } = this;
    if (address && !this.profiles.has(address) && !this.lookups.has(address)) {
      void this.lookUp(address);
    }
    this.trigger();
  }

  private async lookUp(address: string): Promise<void> {
    this.lookups.add(address);
    try {
      this.profiles.set(address, await profileOf(address));
    } catch (error) {
      if (address === this.address) this.failure = error;
    }
    this.lookups.delete(address);
    this.trigger();
  }
}

export default new GithubUserStore();

async function profileOf(address: string): Promise<Profile | false> {
  const { items, message } = await search<Profile>('users', { q: address });
  if (message) console.warn(`GitHub: ${message}`);
  const [user] = items ?? [];
  if (!user) return false;
  const found = await search<Repository>('repositories', {
    q: `user:${user.login}`,
    sort: 'stars',
    order: 'desc',
  });
  const repos = (found.items ?? []).toSorted((a, b) => b.stargazers_count - a.stargazers_count);
  return { ...user, repos };
}

async function search<Item>(
  kind: 'users' | 'repositories',
  query: Readonly<Record<string, string>>,
): Promise<SearchAnswer<Item>> {
  const response = await Platform.fetchFromAnywhere(
    `${API}/search/${kind}?${new URLSearchParams(query)}`,
    { headers: { 'User-Agent': 'fetch-request' } },
  );
  if (!response.ok) throw new Error(`GitHub answered the search for ${kind} ${response.status}`);
  return response.json();
}
