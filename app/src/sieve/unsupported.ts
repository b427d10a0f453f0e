/** Says why the server cannot carry out a rule. People read it. */
export class Unsupported extends Error {}
