import { DatabaseStore, Message } from 'quenby-exports';
import { fromQuery } from 'quenby-observables';
import type { Observable, Subscription } from 'rxjs';
import { LINK_TRACKING_ID, OPEN_TRACKING_ID } from './plugin-helpers';

type Messages = readonly Message[];

/** The newest messages whose readers are recorded, again after each change. */
export class ActivityDataSource {
  private observable: Observable<Messages> | undefined;

  buildObservable({ messageLimit }: { readonly messageLimit: number }): Observable<Messages> {
    const { pluginMetadata, date } = Message.attributes;
    const query = DatabaseStore.findAll<Message>(Message)
      .where(pluginMetadata.containsAny([OPEN_TRACKING_ID, LINK_TRACKING_ID]))
      .order(date.descending())
      .distinct()
      .limit(messageLimit);
    this.observable = fromQuery(query) as Observable<Messages>;
    return this.observable;
  }

  subscribe(callback: (messages: Messages) => void): Subscription | undefined {
    return this.observable?.subscribe(callback);
  }
}
