/** Resolves as soon as the condition holds; it is tried once per frame. */
export function waitFor(
  latch: () => boolean,
  { timeout = 400 }: { readonly timeout?: number } = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const start = performance.now();
    const attempt = () => {
      if (performance.now() - start > timeout) {
        reject(new Error(`Utils.waitFor hit timeout (${timeout}ms) without firing.`));
      } else if (latch()) {
        resolve();
      } else {
        window.requestAnimationFrame(attempt);
      }
    };
    attempt();
  });
}
