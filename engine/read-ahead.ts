/**
 * Asks for the next items while the present one is in use, so that two sides can work at the same
 * time. `count`: how many may wait.
 */
export async function* readAhead<Item>(
  source: AsyncGenerator<Item>,
  count: number,
): AsyncGenerator<Item> {
  const waiting: Promise<IteratorResult<Item>>[] = [];
  const askForNext = () => {
    const next = source.next();
    // Whoever takes the item hears of its failure.
    next.catch(() => undefined);
    waiting.push(next);
  };
  try {
    while (waiting.length < count) askForNext();
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const item = await next;
      if (item.done) return;
      askForNext();
      yield item.value;
    }
  } finally {
    await source.return(undefined);
  }
}
