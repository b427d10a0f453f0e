/**
 * Where all pages live. A fixed name, whatever port the server got: local storage, files and locks
 * of the pages belong to it and must be found again after a restart.
 */
export const PAGE_HOST_NAME = 'quenby.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST_NAME}`;
