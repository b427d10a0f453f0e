import type { XEvent } from 'x11';
import type { XConnection } from './connection';

const REPLACE = 0;
const NO_PROPERTY = 0;
const NOW = 0;

/**
 * What a click with the middle button inserts, in whatever program. The display keeps no copy: it asks
 * us each time, until another program has selected something.
 */
export class SelectedText {
  private text = '';

  /** @param window ours, seen or not; the text belongs to it */
  constructor(
    private readonly connection: XConnection,
    private readonly window: number,
  ) {
    connection.requests.on('event', event => {
      if (event.name === 'SelectionRequest') void this.answer(event);
    });
  }

  async write(text: string) {
    this.text = text;
    const { requests, atom } = this.connection;
    requests.SetSelectionOwner(this.window, await atom('PRIMARY'), NOW);
  }

  /** Another program wants to know in which forms there is text, or the text itself. */
  private async answer({ requestor, selection, target, property, time }: XEvent) {
    const { requests, atom } = this.connection;
    const [forms, atoms, text] = await Promise.all([
      atom('TARGETS'),
      atom('ATOM'),
      atom('UTF8_STRING'),
    ]);
    if (target === forms) {
      requests.ChangeProperty(REPLACE, requestor, property, atoms, 32, [forms, text]);
    } else if (target === text) {
      requests.ChangeProperty(REPLACE, requestor, property, text, 8, Buffer.from(this.text));
    }
    const isKnown = target === forms || target === text;
    requests.SendEvent(requestor, 0, 0, {
      name: 'SelectionNotify',
      requestor,
      selection,
      target,
      time,
      property: isKnown ? property : NO_PROPERTY,
    });
  }
}
