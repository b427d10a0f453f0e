import { cp, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Beside the pages and not in their scripts: only whoever looks at a PDF file needs it. */
export async function copyPdfRenderer(staticFolder) {
  const library = dirname(fileURLToPath(import.meta.resolve('pdfjs-dist/package.json')));
  const folder = join(staticFolder, 'pdf-renderer');
  await mkdir(folder, { recursive: true });
  await Promise.all([
    // Some web servers know no type for the ending that these have, and no browser runs them then.
    // The other build needs browsers of the last months, which many telephones never get.
    cp(join(library, 'legacy', 'build', 'pdf.min.mjs'), join(folder, 'pdf.js')),
    cp(join(library, 'legacy', 'build', 'pdf.worker.min.mjs'), join(folder, 'pdf.worker.js')),
    ...['LICENSE', 'cmaps', 'standard_fonts', 'wasm', 'iccs'].map(name =>
      cp(join(library, name), join(folder, name), { recursive: true }),
    ),
  ]);
}
