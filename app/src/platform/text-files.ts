import { Disposable } from '../utils/disposable';
import { askHost, onHostNews, tellHost } from './host-requests';

export async function readTextFile(path: string): Promise<string> {
  return new TextDecoder().decode(await askHost('files:read', path));
}

/** Calls back after every change of the file, also when another one has taken its place. */
export async function watchFile(path: string, changed: () => void): Promise<Disposable> {
  const number = await askHost('files:watch', path);
  const stopListening = onHostNews('files:changed', watch => {
    if (watch === number) changed();
  });
  return new Disposable(() => {
    stopListening();
    tellHost('files:unwatch', number);
  });
}
