/**
 * Loads a module of the bundle at this moment, where an import would load it first. Only for modules
 * that need something which has to be there before them; the path must be written out.
 */
declare function require(path: string): any;
