/**
 * What parts of the client keep in the browser's storage without a name on it: mail rules and what has become of
 * them, whose pictures are shown, which warnings are silenced.
 */
const PERSONAL =
  /^(MailRules-|quenby\.(rules|sieve)\.|quenby\.autoload-images-whitelist$|recipientWarningBlacklist$)/;
const OWNER = 'quenby.storage-owner';
const ASIDE = 'quenby.storage-of.';

/**
 * Gives each person who signs in here their own. The rules of somebody else would otherwise become theirs, for
 * a mailbox that both may use.
 *
 * @param isLeft resolves when the tab of somebody else, which this one has just replaced, has stored its last
 */
export async function takeOverStorage(person: string, isLeft: Promise<unknown>): Promise<void> {
  const former = localStorage.getItem(OWNER);
  if (former === person) return;
  await isLeft;
  // What is there from before has belonged to whoever was signed in, who is so still.
  if (former !== null) {
    const keys = Object.keys(localStorage).filter(key => PERSONAL.test(key));
    const kept = Object.fromEntries(keys.map(key => [key, localStorage.getItem(key)!]));
    localStorage.setItem(ASIDE + former, JSON.stringify(kept));
    for (const key of keys) localStorage.removeItem(key);
  }
  const own = JSON.parse(localStorage.getItem(ASIDE + person) ?? '{}') as Record<string, string>;
  for (const [key, value] of Object.entries(own)) localStorage.setItem(key, value);
  localStorage.setItem(OWNER, person);
  localStorage.removeItem(ASIDE + person);
}
