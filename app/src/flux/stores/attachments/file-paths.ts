/** Whatever stands before the last slash. */
export function folderOf(path: string): string {
  return path.slice(0, path.search(/[\\/][^\\/]*$/));
}

export function nameIn(path: string): string {
  return path.split(/[\\/]/).pop()!;
}

/** With its full stop; empty for ".profile". */
export function extensionOf(path: string): string {
  const name = nameIn(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot) : '';
}

/** "report.pdf", "report (1).pdf", "report (2).pdf" … */
export function nextFreePath(path: string): string {
  const extension = extensionOf(path);
  const start = path.slice(0, path.length - extension.length);
  const [, base, count] = /^(.*) \((\d+)\)$/s.exec(start) ?? [null, start, '0'];
  return `${base} (${Number(count) + 1})${extension}`;
}
