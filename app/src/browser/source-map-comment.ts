const COMMENT = /\/\/# sourceMappingURL=data:application\/json;base64,(\S+)\s*$/;

/** The last line of a script that carries its own map back to the sources. */
export function sourceMapComment(map: object): string {
  const base64 = Buffer.from(JSON.stringify(map)).toString('base64');
  return `//# sourceMappingURL=data:application/json;base64,${base64}\n`;
}

export function withoutSourceMap(script: string): { code: string; map?: object } {
  const found = COMMENT.exec(script);
  if (!found) return { code: script };
  const map = JSON.parse(Buffer.from(found[1]!, 'base64').toString());
  return { code: script.slice(0, found.index), map };
}
