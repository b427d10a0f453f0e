import { expect, it, vi } from 'vitest';
import { chooseServiceEnvironment } from './service-environment';

it.each([
  ['staging', 'production', false, 'staging'],
  ['prod', undefined, true, undefined], // no such environment: nothing changes
  [undefined, 'staging', true, undefined],
  [undefined, undefined, true, 'development'],
  [undefined, undefined, false, undefined],
])(
  'with QUENBY_ENV=%j, %j stored and developer mode %j it stores %j',
  (asked, env, dev, stored) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const set = vi.fn();
    chooseServiceEnvironment({ set, settings: { env } }, asked, dev);
    expect(set.mock.calls).toEqual(stored ? [['env', stored]] : []);
  },
);
