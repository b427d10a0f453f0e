import { createContext } from 'react';
import type { PropsForPlugins } from './document-model';

/** For what is drawn in the text and must be drawn again when the draft around it changes. */
export const DraftContext = createContext<PropsForPlugins['draft']>(undefined);

/** Whether quotes are out of sight, and what stands in them isn't drawn. */
export const FoldedQuotesContext = createContext(false);

/** Whether pictures from the web may load within quotes. */
export const QuotedPicturesContext = createContext(false);
