import type { RuleAction } from '../mail-rules/mail-rule';
import { imapUtf7 } from '../utils/imap-utf7';
import { sieveString } from './sieve-string';
import { Unsupported } from './unsupported';

/** The reason of rules that wait until the account's folders are known. */
export const FOLDER_UNKNOWN = 'destination folder is unknown';

export interface CompileContext {
  /** The names of what the server understands, with white space between them. */
  readonly capabilities: string;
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
): string {
  const fileInto = (path: string) => {
    requires.add('fileinto');
    return `fileinto ${sieveString(imapUtf7.decode(path))};`;
  };
  const addFlag = (flag: string) => {
    requires.add('imap4flags');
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
      if (!capabilities.has('copy')) throw new Unsupported('server has no copy extension');
      requires.add('copy');
      return `redirect :copy ${sieveString(value)};`;
    case 'stopProcessing':
      return 'stop;';
    default:
      throw new Unsupported(`action "${templateKey}" cannot run on the server`);
  }
}
