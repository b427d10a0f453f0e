import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { pdf } from './documents';
import type { AttachedFile } from './mime';

const folder = join(dirname(fileURLToPath(import.meta.url)), 'photos');
const photo = (name: string) => readFileSync(join(folder, name));

/** What people send from telephones: a picture that all can see, one that few browsers draw, and a form. */
export const photosAndForm: readonly AttachedFile[] = [
  { name: 'IMG_2041.JPG', type: 'image/jpeg', content: photo('evening.jpg') },
  { name: 'IMG_2042.HEIC', type: 'image/heic', content: photo('hills.heic') },
  {
    name: 'Certificate.pdf',
    type: 'application/pdf',
    content: pdf('Certificate', ['Nora Lind has swum across the lake.']),
  },
];
