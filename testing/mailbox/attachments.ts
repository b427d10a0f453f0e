import { csv, pdf } from './documents';
import type { Occasion } from './letters';
import { longDate } from './local-time';
import type { AttachedFile } from './mime';
import { picture, pictureCount } from './pictures';

const quantities = [
  'Bench, larch',
  'Lamp, low',
  'Paving, m²',
  'Gravel, t',
  'Tree, 20-25 cm',
  'Hedge, m',
];

/**
 * A real file for a name: what it holds fits its ending and the message it comes with. A picture whose
 * name begins with "cid:" is shown in the text.
 */
export function attachment(name: string, about: string, { random, end }: Occasion): AttachedFile {
  const filename = name.replace('cid:', '');
  const title = filename.replace(/\.\w+$/, '');
  switch (filename.split('.').pop()) {
    case 'png':
      return {
        name: filename,
        type: 'image/png',
        content: picture(random.below(pictureCount)),
        ...(name !== filename && { contentId: `${random.hex(12)}@${title}` }),
      };
    case 'pdf':
      return {
        name: filename,
        type: 'application/pdf',
        content: pdf(title, [longDate(end, 'en'), '', ...about.split('\n')]),
      };
    case 'csv': {
      const rows = quantities.map(item => [item, random.between(2, 60), random.between(20, 900)]);
      return {
        name: filename,
        type: 'text/csv',
        content: csv([['Item', 'Number', 'Price'], ...rows]),
      };
    }
    case 'txt':
      return { name: filename, type: 'text/plain; charset=utf-8', content: Buffer.from(about) };
  }
  throw new Error(`No attachment can be made for the name "${name}"`);
}
