/** The client lacks something to reach the filters of an account with. The message is for people. */
export class NoFilterServer extends Error {}

/** Whether a failure means that the mail server keeps no filters: it answers nothing there. */
export function keepsNoFilters(failure: string): boolean {
  return /Timed out connecting|ECONNREFUSED|EHOSTUNREACH|ENOTFOUND/.test(failure);
}
