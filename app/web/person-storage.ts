import { peopleWithSettings } from '../src/config/browser-config-persistence';
import { isKept } from '../src/platform/kept-storage';

/**
 * What parts of the client keep in the browser's storage without a name on it: mail rules and what has become of
 * them, whose pictures are shown, which warnings are silenced.
 */
const isPersonal = (key: string) => isKept(key) || key === 'quenby.autoload-images-whitelist';
const OWNER = 'quenby.storage-owner';
const ASIDE = 'quenby.storage-of.';
/** While what is there is being exchanged. */
const NOBODY = '';

/**
 * Gives each person who signs in here their own. The rules of somebody else would otherwise become theirs, for
 * a mailbox that both may use. Wherever the page may be cut off, the next one goes on from there.
 *
 * @param isLeft resolves when the tab of somebody else, which this one has just replaced, has stored its last
 */
export async function takeOverStorage(person: string, isLeft: Promise<unknown>): Promise<void> {
  if (localStorage.getItem(OWNER) === person) return;
  await isLeft;
  // Read anew: while this tab was waiting, another may have taken over.
  const former = localStorage.getItem(OWNER) ?? firstOwner(person);
  if (former === person) return localStorage.setItem(OWNER, person);
  const keys = Object.keys(localStorage).filter(isPersonal);
  if (former !== NOBODY) {
    const kept = Object.fromEntries(keys.map(key => [key, localStorage.getItem(key)!]));
    setAside(former, kept);
    localStorage.setItem(OWNER, NOBODY);
  }
  for (const key of keys) localStorage.removeItem(key);
  const own = JSON.parse(localStorage.getItem(ASIDE + person) ?? '{}') as Record<string, string>;
  for (const [key, value] of Object.entries(own)) localStorage.setItem(key, value);
  localStorage.setItem(OWNER, person);
  localStorage.removeItem(ASIDE + person);
}

/** Earlier versions have named nobody. Somebody who has never been here has left nothing. */
function firstOwner(person: string): string {
  const people = peopleWithSettings();
  return people.includes(person) ? person : (people[0] ?? person);
}

function setAside(person: string, kept: Readonly<Record<string, string>>): void {
  try {
    localStorage.setItem(ASIDE + person, JSON.stringify(kept));
  } catch (error) {
    // Without room for it, the rules come back from the hosted service. Nobody else shall be kept out.
    console.warn('[quenby] what belongs to another person could not be kept:', error);
  }
}
