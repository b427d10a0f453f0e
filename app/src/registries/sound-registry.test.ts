/*
 * Checks which address a sound is played from, and that quiet hours and removed sounds stay
 * silent. The globals are replaced before the first `playSound`, which looks them up when called.
 */
import { expect, it, vi } from 'vitest';
import { SoundRegistry } from './sound-registry';

it.each([
  ['quenby://custom-sounds/assets/send.ogg', '/packages/custom-sounds/assets/send.ogg'],
  ['new mail.ogg', '/sounds/new%20mail.ogg'],
  [['static', 'animations', 'done.ogg'], '/animations/done.ogg'],
  [['internal_packages', 'calendar', 'assets', 'ring.ogg'], '/packages/calendar/assets/ring.ogg'],
])('plays %j from %s', async (source, address) => {
  // `invoke` reads this at each call, so the test can end the quiet halfway.
  let isQuietWanted = true;
  const invoke = async () => isQuietWanted;
  vi.stubGlobal('window', { quenbyHost: { boot: { platform: 'linux' }, invoke } });
  vi.stubGlobal('AppEnv', { inSpecMode: () => false });
  const played: string[] = [];
  vi.stubGlobal(
    'Audio',
    class {
      src = '';
      async play() {
        // Notes the address at the moment of playing, so it must have been set before.
        played.push(this.src);
      }
    },
  );
  SoundRegistry.register({ ring: source });
  await SoundRegistry.playSound('ring');
  expect(played).toEqual([]);
  isQuietWanted = false;
  await SoundRegistry.playSound('ring');
  SoundRegistry.unregister(['ring']);
  await SoundRegistry.playSound('ring');
  expect(played).toEqual([address]);
});
