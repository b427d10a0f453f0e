/** Chance that repeats: the same seed gives the same mailbox on every machine. */
export class Random {
  private state: number;

  constructor(seed: number) {
    this.state = seed | 0;
  }

  /** At least 0 and below 1 (the "mulberry32" recipe). */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let t = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  }

  /** A whole number from 0 up to, not including, `limit`. */
  below(limit: number): number {
    return Math.floor(this.next() * limit);
  }

  between(least: number, most: number): number {
    return least + this.below(most - least + 1);
  }

  chance(probability: number): boolean {
    return this.next() < probability;
  }

  pick<Item>(list: readonly Item[]): Item {
    return list[this.below(list.length)]!;
  }

  shuffled<Item>(list: readonly Item[]): Item[] {
    const result = [...list];
    for (let i = result.length - 1; i > 0; i--) {
      const j = this.below(i + 1);
      [result[i], result[j]] = [result[j]!, result[i]!];
    }
    return result;
  }

  hex(length: number): string {
    let text = '';
    while (text.length < length)
      text += this.below(2 ** 32)
        .toString(16)
        .padStart(8, '0');
    return text.slice(0, length);
  }
}

/** Hands out a list again and again, in no order, but nothing before most of the others had a turn. */
export class Deck<Item> {
  private readonly cards: Item[];

  constructor(
    cards: readonly Item[],
    private readonly random: Random,
  ) {
    this.cards = random.shuffled(cards);
  }

  draw(): Item {
    const [card] = this.cards.splice(this.random.below(Math.ceil(this.cards.length / 4)), 1);
    this.cards.push(card!);
    return card!;
  }
}
