export type IniSection = ReadonlyMap<string, string>;

/** Reads the settings files of Linux desktops: the keys of each section, in the order of the file. */
export function readIni(text: string): Map<string, IniSection> {
  const sections = new Map<string, Map<string, string>>();
  let current = new Map<string, string>();
  for (const line of text.split(/\r?\n/)) {
    const heading = /^\s*\[(.+)\]\s*$/.exec(line);
    if (heading) {
      current = sections.get(heading[1]!) ?? new Map();
      sections.set(heading[1]!, current);
      continue;
    }
    const [, key, value] = /^\s*([^#;=][^=]*?)\s*=\s*(.*?)\s*$/.exec(line) ?? [];
    if (key) current.set(key, value!);
  }
  return sections;
}
