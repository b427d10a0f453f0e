import x11, { type XClient, type XPointer, type XTree } from 'x11';

type Ask<T> = (answer: (error: Error | null, value: T) => void) => void;

/** A connection to the window system, with promises where the protocol has answers. */
export interface XConnection {
  /** Requests without an answer. They are carried out in the order of the calls. */
  readonly requests: XClient;
  readonly root: number;
  atom(name: string): Promise<number>;
  /** Null when the window has gone, like every other question about it. */
  property(window: number, atom: number): Promise<Buffer | null>;
  tree(window: number): Promise<XTree | null>;
  pointer(): Promise<XPointer>;
  ask<T>(question: Ask<T>): Promise<T>;
  close(): void;
}

export async function connectToDisplay(display: string | undefined): Promise<XConnection> {
  const opened = await new Promise<{ client: XClient; root: number }>((resolve, reject) => {
    x11.createClient({ ...(display && { display }) }, (error, answer) =>
      error ? reject(error) : resolve({ client: answer.client, root: answer.screen[0]!.root }),
    );
  }).catch(cause => {
    const name = display ?? process.env.DISPLAY;
    throw new Error(
      name
        ? `The display ${name} cannot be opened.`
        : 'Quenby needs a desktop to show its windows on, and DISPLAY names none.',
      { cause },
    );
  });
  const { client, root } = opened;
  // The library shares the numbers of names between displays, which each display gives by itself.
  client.atoms = { ...client.atoms };
  // A window may go at any time, between an event about it and our next request.
  client.on('error', () => {});

  const ask = <T>(question: Ask<T>) =>
    new Promise<T>((resolve, reject) => {
      question((error, value) => {
        if (error) reject(error);
        else resolve(value);
        return true as never;
      });
    });
  const askAboutWindow = <T>(question: Ask<T>) => ask(question).catch(() => null);
  const atoms = new Map<string, Promise<number>>();

  return {
    requests: client,
    root,
    ask,
    atom(name) {
      let atom = atoms.get(name);
      if (!atom) atoms.set(name, (atom = ask(answer => client.InternAtom(false, name, answer))));
      return atom;
    },
    property: async (window, atom) => {
      const answer = await askAboutWindow<{ type: number; data: Buffer }>(reply =>
        client.GetProperty(0, window, atom, 0, 0, 0xffff, reply),
      );
      return answer?.type ? answer.data : null;
    },
    tree: window => askAboutWindow(answer => client.QueryTree(window, answer)),
    pointer: () => ask(answer => client.QueryPointer(root, answer)),
    close: () => client.terminate(),
  };
}
