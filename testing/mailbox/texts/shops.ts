/** A shop with what it sells. */
export interface Shop {
  /**
   * The same two words stand first in the conversations of `romanceLanguages`.
   */
  readonly life: 'private' | 'work';
  readonly name: string;
  /**
   * The addresses below end in `.example`, a domain reserved for examples, so mail to them can
   * reach no real shop.
   */
  readonly email: string;
  /**
   * A hash and six hexadecimal digits, as CSS takes them.
   */
  readonly colour: string;
  /**
   * Prices are bare numbers without a currency: 14.5 stands for 14.50, so whoever shows one has to
   * add the second decimal. The tuple labels are for readers alone and don't exist at run time.
   */
  readonly items: readonly (readonly [name: string, price: number])[];
}

/**
 * Four shops are private and one is for work, so a choice by `life: 'work'` has a single shop to
 * draw from. The lists differ in length, from four items to six, so an index has to be checked
 * against the shop at hand.
 */
export const shops: readonly Shop[] = [
  {
    life: 'private',
    name: 'Paper & Thread',
    email: 'orders@paperandthread.example',
    colour: '#6b4c8a',
    items: [
      ['Linen notebook, dotted, A5', 14.5],
      ['Fountain pen ink, forest green', 9.9],
      ['Wrapping paper, 5 sheets', 7.5],
      ['Letter set for 20 letters', 18],
      ['Wool, moss, 100 g', 11.4],
      ['Bone folder', 6.2],
    ],
  },
  {
    life: 'private',
    name: 'Harvest Box',
    email: 'service@harvestbox.example',
    colour: '#4f7d2c',
    items: [
      ['Vegetable box, medium', 24.9],
      ['Eggs, 10', 4.2],
      ['Apple juice, 3 litres', 8.7],
      ['Sourdough bread, 1 kg', 6.4],
      ['Mountain cheese, 300 g', 9.8],
      ['Honey from the next village', 7.9],
    ],
  },
  {
    life: 'private',
    name: 'Cloud Nine Bedding',
    email: 'shop@cloudnine-bedding.example',
    colour: '#3a6ea5',
    items: [
      ['Duvet, four seasons, 155 x 220', 149],
      ['Pillow, buckwheat', 39.5],
      ['Bed linen, washed cotton, sand', 79],
      ['Hot water bottle with a coat', 22.9],
    ],
  },
  {
    life: 'private',
    name: 'Northlight Outdoor',
    email: 'hello@northlight-outdoor.example',
    colour: '#a34a1f',
    items: [
      ['Rain jacket, women, M, petrol', 189],
      ['Walking socks, 2 pairs', 27.8],
      ['Gas stove, folding', 44.9],
      ['Bottle, steel, 1 litre', 25],
      ['Map of the Larkwater hills', 11.9],
    ],
  },
  {
    life: 'work',
    name: "Draughtsman's Depot",
    email: 'orders@draughtsmansdepot.example',
    colour: '#44505c',
    items: [
      ['Tracing paper, roll, 50 m', 21.4],
      ['Fineliner 0.3, box of 12', 28.8],
      ['Model board, grey, 2 mm, 10 sheets', 34],
      ['Cutting mat A1', 46.5],
      ['Scale ruler 1:100 to 1:500', 12.9],
      ['Little trees for models, 60 pieces', 19.9],
    ],
  },
];
