import type { Page } from 'playwright-core';

/**
 * Milliseconds for which the page itself was busy: other programs on the machine make an answer later, but
 * hardly its work longer.
 */
export async function workOfPage<Result>(
  page: Page,
  act: () => Promise<Result>,
): Promise<{ work: number; result: Result }> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const seconds = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  const before = await seconds();
  const result = await act();
  const work = ((await seconds()) - before) * 1000;
  await session.detach();
  return { work, result };
}

/** Gives a function that tells how long after each such event the next picture was drawn. */
export async function measureFrames(
  page: Page,
  event: 'mousemove' | 'keydown',
): Promise<() => Promise<number[]>> {
  await page.evaluate(name => {
    const delays: number[] = [];
    Object.assign(globalThis, { delays });
    // Told right after the frame has been drawn.
    document.addEventListener(
      name,
      ({ timeStamp }) =>
        requestAnimationFrame(() => setTimeout(() => delays.push(performance.now() - timeStamp))),
      true,
    );
  }, event);
  return () =>
    page.evaluate(() => (globalThis as unknown as { delays: number[] }).delays.splice(0));
}
