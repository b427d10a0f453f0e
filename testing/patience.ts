import { vi } from 'vitest';

/**
 * Vitest gives up waiting after a second, and a machine that runs other tests beside it may need longer.
 * Only a test that fails takes more time by this.
 */
const { waitFor } = vi;
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options);
