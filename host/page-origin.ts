/**
 * Where all pages live. A fixed name, whatever port the server got: local storage, files and locks
 * of the pages belong to it and must be found again after a restart.
 */
export const PAGE_HOST_NAME = 'quenby.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST_NAME}`;

/** Chromium's first page asks for it, and waits there until it is led to the address of a window. */
export const FIRST_PAGE_PATH = '/first-page';
