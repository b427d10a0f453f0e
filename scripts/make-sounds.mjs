/**
 * Makes the sounds of the interface out of plain sine waves, and writes them into
 * `app/internal_packages/custom-sounds/assets`. Run it after changing a sound; it needs `oggenc`, from
 * Debian's package `vorbis-tools`.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './project.mjs';

const RATE = 44_100;
/** Quiet enough to be heard beside music, and not over it. */
const PEAK = 0.35;

/** What a struck wooden bar sounds like: the higher a partial, the sooner it is gone. */
const PARTIALS = [
  { ratio: 1, level: 1, fading: 1 },
  { ratio: 2, level: 0.12, fading: 0.6 },
  { ratio: 3.93, level: 0.22, fading: 0.22 },
  { ratio: 9.2, level: 0.05, fading: 0.08 },
];
/** Keeps the beginning of a note from being a click. */
const ATTACK = 0.003;

/** Each a list of notes: pitch in Hz, when it is struck, in how many seconds it fades, how loud it is. */
const sounds = {
  HitSend: [[392, 0, 0.045, 1]],
  Send: [
    [587.33, 0, 0.11, 0.7],
    [880, 0.085, 0.19, 1],
  ],
  NewMail: [
    [659.26, 0, 0.2, 0.9],
    [987.77, 0.13, 0.34, 1],
    [1318.51, 0.13, 0.3, 0.25],
  ],
  Confirm: [
    [783.99, 0, 0.06, 0.8],
    [783.99, 0.1, 0.11, 1],
  ],
};

function samplesOf(notes) {
  // After six times its fading a note has fallen by 52 dB.
  const end = Math.max(...notes.map(([, start, fading]) => start + 6 * fading));
  const samples = new Float64Array(Math.ceil(end * RATE));
  for (const [pitch, start, fading, level] of notes) {
    for (let index = Math.ceil(start * RATE); index < samples.length; index++) {
      const time = index / RATE - start;
      const strike = level * Math.min(1, time / ATTACK);
      for (const partial of PARTIALS) {
        const wave = Math.sin(2 * Math.PI * pitch * partial.ratio * time);
        samples[index] += strike * partial.level * wave * Math.exp(-time / fading / partial.fading);
      }
    }
  }
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  return Int16Array.from(samples, sample => (sample / loudest) * PEAK * 0x7fff);
}

const folder = join(root, 'app', 'internal_packages', 'custom-sounds', 'assets');
mkdirSync(folder, { recursive: true });
for (const [name, notes] of Object.entries(sounds)) {
  const file = join(folder, `CUSTOM_UI_${name}_v1.ogg`);
  // The same number for every stream, so that an unchanged sound gives an unchanged file.
  const format = ['--raw', '--raw-chan', '1', '--raw-rate', `${RATE}`, '--serial', '1'];
  execFileSync('oggenc', ['--quiet', '--quality', '4', ...format, '--output', file, '-'], {
    input: samplesOf(notes),
    stdio: ['pipe', 'inherit', 'inherit'],
  });
}
