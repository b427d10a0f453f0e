import { Category } from './category';

/** Each message lies in exactly one folder. */
export class Folder extends Category {
  override displayType(): string {
    return 'folder';
  }
}
