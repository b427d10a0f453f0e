import type { XConnection } from '../host/x11/connection';

/**
 * What a program offers to all others: what is selected there ("PRIMARY"), or being dragged ("XdndSelection"). Null
 * when nobody offers it in this form.
 */
export async function readSelection(
  program: XConnection,
  name: string,
  form: string,
): Promise<Buffer | null> {
  const { requests, root } = program;
  const [selection, type, answer] = await Promise.all([name, form, 'ANSWER'].map(program.atom));
  const id = requests.AllocID();
  requests.CreateWindow(id, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
  await new Promise<void>(resolve => {
    const hear = ({ name: event }: { readonly name: string }) => {
      if (event !== 'SelectionNotify') return;
      requests.off('event', hear);
      resolve();
    };
    requests.on('event', hear);
    requests.ConvertSelection(id, selection!, type!, answer!, 0);
  });
  return program.property(id, answer!);
}
