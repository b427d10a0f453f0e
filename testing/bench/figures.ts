export function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!;
}

/** As `scripts/bench.mjs` reads them: the figures by their units. */
export function print(name: string, figures: Readonly<Record<string, number>>): void {
  const rounded = Object.entries(figures).map(([unit, value]) => [
    unit,
    Math.round(value * 10) / 10,
  ]);
  console.log(JSON.stringify({ name, ...Object.fromEntries(rounded) }));
}
