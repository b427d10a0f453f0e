import { createContext } from 'react';
import type { PropsForPlugins } from './document-model';

/** For what is drawn in the text and must be drawn again when the draft around it changes. */
export const DraftContext = createContext<PropsForPlugins['draft']>(undefined);
