import { Actions, CategoryStore, type Task } from 'quenby-exports';
import { tellHowManyGo } from './tell-how-many-go';

/** Made as soon as the folders are known: found and starred mail can be there a moment earlier. */
export function queueTasks(tasks: () => readonly Task[]): void {
  CategoryStore.onceFoldersAreKnown(() => Actions.queueTasks(tellHowManyGo(tasks())));
}
