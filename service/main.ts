/**
 * Quenby's mail service: sign-in, mail for browsers, what follows a person.
 *
 *   main.js [options]                            runs the service
 *   main.js [options] person ADDRESS             adds a person, or gives them a new password;
 *                                                --no-second-factor asks for no more codes
 *   main.js [options] mailbox ADDRESS --for ADDRESS
 *                                                adds a mailbox, or lets one more person use it;
 *                                                --not-for takes the right away
 */
import { parseArgs } from 'node:util';
import { addPerson, changeMailbox } from './commands';
import { NotAccepted } from './not-accepted';
import { runService } from './run-service';
import { Service } from './service';
import { readSettings } from './settings';

// Whatever this process writes belongs to its user alone.
process.umask(0o077);

try {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      data: { type: 'string' },
      port: { type: 'string' },
      address: { type: 'string' },
      listen: { type: 'string' },
      certificate: { type: 'string' },
      key: { type: 'string' },
      grammar: { type: 'string' },
      'second-factor': { type: 'boolean' },
      'no-second-factor': { type: 'boolean' },
      for: { type: 'string' },
      'not-for': { type: 'string' },
      name: { type: 'string' },
      imap: { type: 'string' },
      smtp: { type: 'string' },
    },
  });
  const [command, address = ''] = positionals;
  const service = new Service(readSettings(values));
  if (command === undefined) await runService(service);
  else if (command === 'person') await addPerson(service, address, values);
  else if (command === 'mailbox') await changeMailbox(service, address, values);
  else throw new NotAccepted(`There is no command “${command}”: known are person and mailbox.`);
} catch (error) {
  // A sentence for whoever typed the command; anything else is a fault of ours.
  const isMeant = error instanceof NotAccepted || isParseError(error);
  console.error(isMeant ? error.message : error);
  process.exitCode = 1;
}

function isParseError(error: unknown): error is Error {
  return /^ERR_PARSE_ARGS/.test(String((error as { code?: unknown }).code));
}
