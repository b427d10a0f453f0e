import { readFileSync } from 'node:fs';
import { pdf } from './documents';
import type { AttachedFile } from './mime';

const photo = (name: string) => readFileSync(new URL(`photos/${name}`, import.meta.url));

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
