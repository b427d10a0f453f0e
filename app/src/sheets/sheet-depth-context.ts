import { createContext } from 'react';

/** How deep in the stack the sheet lies that a component belongs to; 0 for the root, and outside. */
export const SheetDepthContext = createContext(0);
