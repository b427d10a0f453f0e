/**
 * What keeps a mailbox from its work, for the notices that people see. The sync engine finds it out, and the hosted
 * service passes it on to browsers.
 */
export interface Obstacles {
  /** The mail server cannot be reached. */
  readonly connectionError: boolean;
  /** The mail server has not let this engine in yet. */
  readonly isLoginAwaited: boolean;
  /**
   * The hosted service has a password that the mail server no longer takes. Of other accounts the engine ends, and
   * they are marked.
   */
  readonly isLoginRefused: boolean;
  /** Gmail answers nothing for a while, since this account has asked for too much. */
  readonly isTurnedAway: boolean;
  /** The mail server shows a certificate that nobody vouches for, or one that has expired. */
  readonly isCertificateRefused: boolean;
  /** Nothing can be stored: the disk is full, or does not answer. */
  readonly diskError: boolean;
  /** The mail server refuses drafts or copies of sent mail because the mailbox is full. */
  readonly isMailboxFull: boolean;
  /** The path of a folder whose mail cannot be read, time after time. */
  readonly unreadableFolder: string | null;
}

export const NO_OBSTACLES: Obstacles = {
  connectionError: false,
  isLoginAwaited: false,
  isLoginRefused: false,
  isTurnedAway: false,
  isCertificateRefused: false,
  diskError: false,
  isMailboxFull: false,
  unreadableFolder: null,
};

/** What is left out does not stand in the way. */
export interface ProcessState extends Partial<Obstacles> {
  readonly accountId: string;
}

export function areSameObstacles(one: Obstacles, other: Obstacles): boolean {
  const names = Object.keys(NO_OBSTACLES) as (keyof Obstacles)[];
  return names.every(name => one[name] === other[name]);
}
