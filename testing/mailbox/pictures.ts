import { crc32, deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { Random } from './random';

type Colour = readonly [red: number, green: number, blue: number];

/** Sky above and far hills to near ones, at different times of the day and year. */
const scenes: readonly (readonly Colour[])[] = [
  [
    [126, 176, 214],
    [236, 226, 205],
    [147, 172, 168],
    [98, 138, 116],
    [58, 104, 74],
    [32, 66, 48],
  ],
  [
    [52, 62, 110],
    [244, 164, 116],
    [134, 98, 128],
    [90, 66, 104],
    [52, 42, 76],
    [26, 24, 46],
  ],
  [
    [176, 190, 198],
    [232, 234, 232],
    [164, 176, 180],
    [126, 142, 146],
    [86, 104, 106],
    [50, 66, 68],
  ],
  [
    [104, 166, 190],
    [250, 236, 196],
    [206, 178, 112],
    [178, 140, 74],
    [126, 104, 60],
    [78, 72, 46],
  ],
  [
    [150, 196, 226],
    [240, 246, 248],
    [196, 214, 224],
    [160, 186, 200],
    [206, 220, 226],
    [236, 242, 244],
  ],
  [
    [86, 140, 160],
    [238, 196, 170],
    [120, 150, 128],
    [94, 132, 84],
    [140, 160, 70],
    [84, 112, 48],
  ],
];

const WIDTH = 480;
const HEIGHT = 320;
const SKY_STEPS = 48;
/** How many pixels a square of a code has on each side. */
const SQUARE = 6;

export const pictureCount = scenes.length;

const painted = new Map<number, Buffer>();

/** A landscape as a PNG file. */
export function picture(number: number): Buffer {
  const known = painted.get(number);
  if (known) return known;
  const colours = scenes[number % scenes.length]!;
  const made = png(WIDTH, paint(new Random(number + 5)), paletteOf(colours));
  painted.set(number, made);
  return made;
}

/** Palette numbers: the sky's steps from top to horizon, then the sun, then the hills. */
function paint(random: Random): Uint8Array {
  const pixels = new Uint8Array(WIDTH * HEIGHT);
  const sun = {
    x: random.between(90, 390),
    y: random.between(60, 120),
    radius: random.between(14, 26),
  };
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const isSun = (x - sun.x) ** 2 + (y - sun.y) ** 2 < sun.radius ** 2;
      const sky = Math.min(SKY_STEPS - 1, Math.floor((y / HEIGHT) * 1.6 * SKY_STEPS));
      pixels[y * WIDTH + x] = isSun ? SKY_STEPS : sky;
    }
  }
  for (let hill = 0; hill < 4; hill++) {
    const waves = [1, 2.3, 5.1].map(frequency => ({
      frequency: frequency * (1 + random.next()),
      phase: random.next() * 7,
      height: (26 / frequency) * (1 + random.next()),
    }));
    for (let x = 0; x < WIDTH; x++) {
      const ridge = waves.reduce(
        (sum, wave) =>
          sum + wave.height * Math.sin(wave.phase + (wave.frequency * 6.3 * x) / WIDTH),
        150 + hill * 42,
      );
      for (let y = Math.max(0, Math.round(ridge)); y < HEIGHT; y++) {
        pixels[y * WIDTH + x] = SKY_STEPS + 1 + hill;
      }
    }
  }
  return pixels;
}

function paletteOf([top, horizon, ...hills]: readonly Colour[]): Buffer {
  const sky = Array.from({ length: SKY_STEPS }, (_step, i) =>
    top!.map((value, part) => value + ((horizon![part]! - value) * i) / (SKY_STEPS - 1)),
  );
  return Buffer.from([...sky, [255, 250, 228], ...hills].flat().map(Math.round));
}

/** The black squares of a code for cameras, as a PNG file without a ground of its own. */
export function qrCode(text: string): Buffer {
  const { size, data } = encode(text);
  const width = size * SQUARE;
  const pixels = Uint8Array.from({ length: width * width }, (_pixel, i) => {
    const [x, y] = [i % width, Math.floor(i / width)];
    return data[Math.floor(y / SQUARE)]![Math.floor(x / SQUARE)] ? 1 : 0;
  });
  return png(width, pixels, Buffer.alloc(6), [0]);
}

/** @param opacity of the palette's first colours; the others hide what is below them */
function png(
  width: number,
  pixels: Uint8Array,
  palette: Buffer,
  opacity: readonly number[] = [],
): Buffer {
  const height = pixels.length / width;
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 3, 0, 0, 0], 8); // 8 bits for each pixel, which name a colour of the palette
  const rows = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y++)
    rows.set(pixels.subarray(y * width, (y + 1) * width), y * (width + 1) + 1);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', palette),
    ...(opacity.length ? [chunk('tRNS', Buffer.from(opacity))] : []),
    chunk('IDAT', deflateSync(rows, { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(name: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, checksum]);
}
