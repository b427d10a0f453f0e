import type { RuleAction } from '../mail-rules/mail-rule';
import { isForwardAddress } from '../mail-rules/forward-address';
import { imapUtf7 } from '../utils/imap-utf7';
import type { Command } from './compiled-rule';
import { need } from './extensions';
import { sieveString } from './sieve-string';
import { Unsupported } from './unsupported';

/** The reason of rules that wait until the account's folders are known. */
export const FOLDER_UNKNOWN = 'destination folder is unknown';

export interface CompileContext {
  /** The names of what the server understands, with white space between them. */
  readonly capabilities: string;
  /** The ids of rules that the server doesn't accept, although they should be right. */
  readonly refused?: ReadonlySet<string>;
  /** The path of a folder as it is stored; null when there is none with this id. */
  resolveFolderPath(categoryId: string): string | null;
  /** The same for the account's own folder of this kind. */
  resolveRolePath(role: 'trash' | 'archive'): string | null;
}

/** The command of a script that does the same as an action. */
export function compileAction(
  { templateKey, value }: RuleAction,
  requires: Set<string>,
  capabilities: ReadonlySet<string>,
  context: CompileContext,
): Command {
  const fileInto = (path: string) => {
    need('fileinto', requires, capabilities);
    const folder = imapUtf7.decode(path);
    if (folder === path || !capabilities.has('mailbox')) return { folder };
    requires.add('mailbox');
    return { folder, imapName: path };
  };
  const addFlag = (flag: string) => {
    need('imap4flags', requires, capabilities);
    return `addflag ${sieveString(flag)};`;
  };
  switch (templateKey) {
    case 'markAsRead':
      return addFlag('\\Seen');
    case 'star':
      return addFlag('\\Flagged');
    case 'moveToTrash':
      return fileInto(context.resolveRolePath('trash') ?? 'Trash');
    case 'archive':
      return fileInto(context.resolveRolePath('archive') ?? 'Archive');
    case 'changeFolder': {
      const path = context.resolveFolderPath(value ?? '');
      if (!path) throw new Unsupported(FOLDER_UNKNOWN);
      return fileInto(path);
    }
    case 'forward':
      if (!value) throw new Unsupported('forward has no address');
      // The server would refuse the rules altogether.
      if (!isForwardAddress(value)) throw new Unsupported(`"${value}" is no address`);
      need('copy', requires, capabilities);
      return `redirect :copy ${sieveString(value.trim())};`;
    case 'stopProcessing':
      return 'stop;';
    default:
      throw new Unsupported(`action "${templateKey}" cannot run on the server`);
  }
}
