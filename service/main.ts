/** Quenby's mail service: sign-in, mail for browsers, what follows a person. */
import { parseArgs } from 'node:util';
import { addPerson, changeMailbox, removePerson, tellWhere } from './commands';
import { NotAccepted } from './not-accepted';
import { runService } from './run-service';
import { Service } from './service';
import { readSettings } from './settings';

const HELP = `Quenby’s mail service, for browsers and telephones

  npm run service                                   runs it
  npm run service -- person ADDRESS                 adds a person, or gives them a new password
  npm run service -- mailbox ADDRESS --for PERSON   adds a mailbox, or offers it to one more person

service/README.md lists the options.`;

// Whatever this process writes belongs to its user alone.
process.umask(0o077);

try {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      help: { type: 'boolean', short: 'h' },
      data: { type: 'string' },
      port: { type: 'string' },
      address: { type: 'string' },
      listen: { type: 'string' },
      'mail-listen': { type: 'string' },
      certificate: { type: 'string' },
      key: { type: 'string' },
      grammar: { type: 'string' },
      'second-factor': { type: 'boolean' },
      'no-second-factor': { type: 'boolean' },
      remove: { type: 'boolean' },
      for: { type: 'string' },
      'not-for': { type: 'string' },
      name: { type: 'string' },
      imap: { type: 'string' },
      smtp: { type: 'string' },
    },
  });
  const [command, address = ''] = positionals;
  // Nothing is made on the disk for those who only ask.
  const service = values.help ? undefined : new Service(readSettings(values));
  if (!service) console.log(HELP);
  else if (command === undefined) await runService(service);
  else {
    if (command === 'person' && values.remove) await removePerson(service, address);
    else if (command === 'person') await addPerson(service, address, values);
    else if (command === 'mailbox') await changeMailbox(service, address, values);
    else throw new NotAccepted(`There is no command “${command}”: known are person and mailbox.`);
    tellWhere(service);
  }
} catch (error) {
  // A sentence for whoever typed the command; anything else is a fault of ours.
  const isMeant = error instanceof NotAccepted || isParseError(error);
  console.error(isMeant ? error.message : error);
  // A service that has begun only in part would neither run nor end.
  process.exit(1);
}

function isParseError(error: unknown): error is Error {
  return /^ERR_PARSE_ARGS/.test(String((error as { code?: unknown }).code));
}
