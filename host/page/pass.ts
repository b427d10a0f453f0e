/**
 * What proves to the main process that it talks to our script in this very page. Stands before the
 * script when it is injected, where no other script can see it.
 */
declare const quenbyPagePass: string;

export const pagePass = quenbyPagePass;
