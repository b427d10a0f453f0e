interface List {
  /** The number of its next item; none where items have bullets. */
  next: number | null;
  /** Before the first line of the present item, as wide as the indent of its others. */
  mark: string;
  isWritten: boolean;
}

const FIRST_NUMBER = /\sstart\s*=\s*["']?(\d{1,9})/i;

const DEEPEST_INDENT = 20;

/** Bullets, numbers and indents of the lists in HTML, for text that has no other way to show them. */
export class ListMarks {
  private readonly lists: List[] = [];

  open(name: string, tag: string): void {
    if (name === 'ul') this.lists.push({ next: null, mark: '', isWritten: false });
    else if (name === 'ol') {
      const next = Number(FIRST_NUMBER.exec(tag)?.[1] ?? 1);
      this.lists.push({ next, mark: '', isWritten: false });
    } else if (name === 'li') this.openItem();
  }

  close(name: string): void {
    if (name === 'ul' || name === 'ol') this.lists.pop();
  }

  /** What belongs before the next line of text. */
  beforeLine(): string {
    const marks = this.lists.slice(0, DEEPEST_INDENT).map(list => {
      if (list.isWritten) return ' '.repeat(list.mark.length);
      list.isWritten = true;
      return list.mark;
    });
    return marks.join('');
  }

  private openItem() {
    const list = this.lists.at(-1);
    if (!list) return;
    list.mark = list.next === null ? '- ' : `${list.next++}. `;
    list.isWritten = false;
  }
}
