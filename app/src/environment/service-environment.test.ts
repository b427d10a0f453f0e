import { expect, it, vi } from 'vitest';
import { chooseServiceEnvironment } from './service-environment';

const service = 'http://127.0.0.1:5101';

it.each([
  [{ QUENBY_ENV: 'staging' }, { env: 'production' }, false, { env: 'staging' }],
  [{ QUENBY_ENV: 'prod' }, {}, true, {}], // no such environment: nothing changes
  [{}, { env: 'staging' }, true, {}],
  [{}, {}, true, { env: 'development' }],
  [{}, {}, false, {}],
  [{ QUENBY_SERVICE: service }, {}, true, { service, env: 'staging' }],
  [{ QUENBY_SERVICE: service }, { service, env: 'staging' }, false, {}],
])(
  'started with %j, %j stored and developer mode %j it stores %j',
  (asked, settings, dev, stored) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const set = vi.fn();
    chooseServiceEnvironment({ set, settings }, asked, dev);
    expect(Object.fromEntries(set.mock.calls)).toEqual(stored);
  },
);
