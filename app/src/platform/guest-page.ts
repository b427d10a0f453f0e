import { askHost, onHostNews, type GuestNews } from './host-requests';

/** What a guest may do by itself. It gets no windows, and leads our page nowhere. */
const ALLOWED = 'allow-scripts allow-forms allow-same-origin';

/**
 * A stranger's page in a frame of ours: it sees nothing of the page around it, and what it stores goes
 * with the window.
 */
export class GuestPage {
  private readonly name = crypto.randomUUID();
  private readonly stopListening: () => void;
  private frame: HTMLIFrameElement | null = null;
  private isClosed = false;

  /** @param holder an empty frame of our page */
  constructor(
    private readonly holder: HTMLIFrameElement,
    onNews: (news: GuestNews) => void,
  ) {
    this.stopListening = onHostNews('guest:news', (name, news) => {
      if (name === this.name) onNews(news);
    });
  }

  async show(address: string): Promise<void> {
    await askHost('guest:prepare');
    const loaded = new Promise(resolve =>
      this.holder.addEventListener('load', resolve, { once: true }),
    );
    this.holder.src = `/guest/${this.name}`;
    await loaded;
    const inside = this.holder.contentDocument;
    // Meanwhile the frame can have left our page, or hold another guest.
    if (this.isClosed || !inside) return;
    this.frame = inside.createElement('iframe');
    this.frame.setAttribute('credentialless', '');
    this.frame.setAttribute('sandbox', ALLOWED);
    this.frame.src = address;
    inside.body.append(this.frame);
  }

  reload(): void {
    // The address that it was given, also after an error.
    if (this.frame) this.frame.src = this.frame.src;
  }

  close(): void {
    this.isClosed = true;
    this.stopListening();
    this.frame?.remove();
  }
}
