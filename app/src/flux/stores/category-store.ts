import type { Account } from '../models/account';
import type { Category } from '../models/category';

/** The folders and labels of the accounts. Nothing keeps them yet, so every account lacks them. */
export const CategoryStore = {
  getArchiveCategory(_accountOrId: Account | string): Category | null {
    return null;
  },

  getTrashCategory(_accountOrId: Account | string): Category | null {
    return null;
  },
};
