// @vitest-environment jsdom
import { afterAll, expect, it, vi } from 'vitest';

// The bridge takes its form when it is loaded.
vi.stubGlobal('process', {});
/**
 * A static import would be hoisted above the stub and load the bridge too early.
 */
const { filesBridge } = await import('./files-bridge');
afterAll(() => vi.unstubAllGlobals());

it('lets a page read what somebody has dropped on it, and nothing else', async () => {
  const path = await filesBridge.pathOf(new File(['Hello'], 'a.txt'), 'a.txt');
  // A random folder comes first, so only the end can be compared.
  expect(path).toMatch(/\/a\.txt$/);
  expect(await filesBridge.readText(path)).toBe('Hello');
  await expect(filesBridge.readText('/etc/passwd')).rejects.toMatchObject({ code: 'ENOENT' });
  // It throws at once instead of rejecting, hence the function.
  expect(() => filesBridge.remove(path)).toThrow('remove does not exist in the browser');
});
