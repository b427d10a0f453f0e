import { Category } from './category';

/** A message can carry many labels, beside the folder that it lies in. */
export class Label extends Category {
  override displayType(): string {
    return 'label';
  }
}
