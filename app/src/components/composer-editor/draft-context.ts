import { createContext } from 'react';
import type { PropsForPlugins } from './document-model';

/** For what is drawn in the text and must be drawn again when the draft around it changes. */
export const DraftContext = createContext<PropsForPlugins['draft']>(undefined);

/** Whether pictures from the web may load within quotes. */
export const QuotedPicturesContext = createContext(false);
