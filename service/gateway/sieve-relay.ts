import { BrokenTalk, type LineSocket } from './line-socket';

/** Mail servers take scripts of some hundred kilobytes. */
const LONGEST_TEXT = 16 * 1024 * 1024;

/** A command or an answer, as it came. */
interface Saying {
  readonly bytes: Buffer;
  readonly command: string;
  /** Its texts, wherever they stood. */
  readonly texts: readonly string[];
}

export interface SieveRelayOptions {
  readonly client: LineSocket;
  readonly upstream: LineSocket;
  /**
   * Called for each script that is to be stored. `pass` hands it over, and resolves with whether the server has taken
   * it. Returns what the client gets to hear when it was not handed over.
   */
  onScript(name: string, script: string, pass: () => Promise<boolean>): Promise<string | undefined>;
}

/** Passes on what a program and the filters of a mail server say to each other, one command after the other. */
export async function relaySieve({ client, upstream, onScript }: SieveRelayOptions): Promise<void> {
  client.admit();
  upstream.admit();
  upstream.onClose(() => client.end());
  try {
    for (;;) {
      const { bytes, command, texts } = await readSaying(client);
      const pass = async () => {
        await upstream.send(bytes);
        for (;;) {
          const answer = await readSaying(upstream);
          await client.send(answer.bytes);
          if (['OK', 'NO', 'BYE'].includes(answer.command)) return answer.command === 'OK';
        }
      };
      const [name, script] = texts;
      if (command !== 'PUTSCRIPT' || name === undefined || script === undefined) await pass();
      else {
        const refusal = await onScript(name, script, pass);
        if (refusal !== undefined) await client.send(`NO "${refusal}"\r\n`);
      }
    }
  } finally {
    upstream.destroy();
  }
}

/** A line, with all texts that follow as so many bytes of their own. */
async function readSaying(from: LineSocket): Promise<Saying> {
  const bytes: Buffer[] = [];
  const texts: string[] = [];
  let command: string | undefined;
  for (;;) {
    const line = await from.line();
    bytes.push(Buffer.from(`${line}\r\n`));
    command ??= /^\w*/.exec(line)![0].toUpperCase();
    for (const [, quoted] of line.matchAll(/"((?:[^"\\]|\\.)*)"/g)) {
      texts.push(quoted!.replace(/\\(.)/g, '$1'));
    }
    const [, length] = /\{(\d+)\+?\}$/.exec(line) ?? [];
    if (length === undefined) return { bytes: Buffer.concat(bytes), command, texts };
    if (Number(length) > LONGEST_TEXT) throw new BrokenTalk('No script is that long');
    const text = await from.rawBytes(Number(length));
    bytes.push(text);
    texts.push(text.toString('utf8'));
  }
}
