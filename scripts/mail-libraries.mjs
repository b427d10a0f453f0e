/** How the libraries that read mail go into a program of ours. */
import { readFile } from 'node:fs/promises';

/** The one for IMAP brings copies of the others, with large tables of characters. */
export const oneCopyOfEach = {
  libmime: './node_modules/libmime',
  '@zone-eu/mailsplit': './node_modules/@zone-eu/mailsplit',
};

const FOR_A_TABLE = "getCodec('gbk').decoder";
const WITHOUT_TABLE = 'encodings._dbcs.prototype.decoder';

/**
 * One of them works out the table of all Chinese characters as soon as it is loaded, only to ask that table for
 * its decoder, which all others have too. Each thread of each engine would begin with that.
 */
export const tablesOnUse = {
  name: 'tables-on-use',
  setup({ onLoad }) {
    onLoad({ filter: /\/libmime\/dist\/cjs\/charset\.js$/ }, async ({ path }) => {
      const source = await readFile(path, 'utf8');
      if (!source.includes(FOR_A_TABLE)) {
        throw new Error('The library for character sets finds its decoder in another way now');
      }
      return { contents: source.replace(FOR_A_TABLE, WITHOUT_TABLE) };
    });
  },
};
