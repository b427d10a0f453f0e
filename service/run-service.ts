import { hostname, userInfo } from 'node:os';
import { firstPersonLink } from './first-person/first-person';
import { ServiceServer } from './http/service-server';
import { NotAccepted } from './not-accepted';
import type { Service } from './service';

/** Serves until this process is asked to end. */
export async function runService(service: Service): Promise<void> {
  const { folder, settings, people } = service;
  if (!folder.claim()) throw new NotAccepted(`The service already runs on ${folder.path}`);
  // One mailbox with a full disk or a damaged file must not end the service for everybody.
  process.on('uncaughtException', error => console.error('Unexpected:', error));
  process.on('unhandledRejection', error => console.error('Unexpected:', error));
  const server = new ServiceServer(service);
  const stopped = new Promise(resolve => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, resolve);
  });
  await server.listen().catch(error => {
    if (error.code !== 'EADDRINUSE') throw error;
    throw new NotAccepted(`Another program has port ${error.port}. Choose one with --port.`);
  });
  await service.gateway.listen();
  if (!isLoopback(settings.site) && !settings.certificate) {
    console.log('Desktops elsewhere get no mail from here without --certificate and --key.');
  }
  // Each in a turn of its own: what fails in one of them now is tried again soon.
  const { engines, sending, tracking, rulesToEnd } = service;
  for (const part of [engines, sending, tracking, rulesToEnd]) setImmediate(() => part.start());
  if (people.areThere) console.log(`Quenby’s mail service runs at ${settings.site}`);
  else console.log(`Open this link to set up Quenby’s mail service:\n${firstPersonLink(service)}`);
  if (!process.env['DISPLAY'] && isLoopback(settings.site)) {
    const { port } = settings.listen;
    const computer = `${userInfo().username}@${hostname()}`;
    console.log(`From another computer: ssh -L ${port}:127.0.0.1:${port} ${computer}`);
  }
  await stopped;
  service.isEnding = true;
  service.sending.end();
  service.tracking.end();
  service.rulesToEnd.end();
  service.gateway.end();
  await server.end();
  await service.engines.end();
  process.exit();
}

function isLoopback(site: string): boolean {
  return new URL(site).hostname === '127.0.0.1';
}
