import { expect, it } from 'vitest';
import { publishQuenbyScript } from '../../app/src/browser/managesieve/operations';
import { compileRulesToSieve, SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { FormBrowser, ServiceBed, type ServicePerson } from '../../testing/service-bed';

const bed = new ServiceBed();

const stars = {
  ...{ id: 'r', name: 'Of Ann', conditionMode: 'all' as const, disabled: false },
  conditions: [{ templateKey: 'subject', comparatorKey: 'contains', value: 'Lunch' }],
  actions: [{ templateKey: 'star' }],
};

/** Lets somebody use the mailbox as well. */
async function share(owner: ServicePerson, colleague: ServicePerson) {
  await bed.run(['mailbox', owner.email, '--for', colleague.email], '');
  const [offered] = (await bed.ask('GET /v1/mailboxes/available', { as: colleague })).json;
  await bed.ask('POST /v1/mailboxes/available', { as: colleague, body: { id: offered.id } });
}

/** As a desktop does it that knows the mailbox's own password. */
function publishPastService({ email, password }: ServicePerson, script: string) {
  const login = { host: bed.mail.imap.host, username: email, password };
  return publishQuenbyScript({ ...login, allowsUnprovenCertificate: true }, script);
}

it('ends the forwards of somebody who may no longer use the mailbox', async () => {
  const path = `/mail/${await bed.mailboxOf(bed.ben)}/sieve`;
  const script = 'redirect "elsewhere@example.com";\n';
  await bed.ask(`PUT ${path}`, { as: bed.ben, body: { script } });
  await share(bed.ben, bed.ann);
  const rules = `PUT /v1/mailrules/${bed.ben.email}`;
  await bed.ask(rules, { as: bed.ann, body: { rules: [stars] } });

  // He goes on publishing them, and one is on its way when he is shut out.
  let hasRight = true;
  const publishing = (async () => {
    while (hasRight) {
      const { status } = await bed.ask(`PUT ${path}`, { as: bed.ben, body: { script } });
      hasRight = status === 200;
    }
  })();
  await bed.run(['mailbox', bed.ben.email, '--not-for', bed.ben.email], '');
  await publishing;
  const running = async () => (await bed.ask(`GET ${path}`, { as: bed.ann })).json;
  expect(await running()).toMatchObject({ scripts: [{ name: 'quenby', active: true }] });
  expect((await running()).activeScript).not.toContain('redirect');
  expect((await running()).activeScript).toContain('Of Ann');

  // As somebody does whose connection to the mail server has not ended yet.
  await publishPastService(bed.ben, script);
  expect((await running()).activeScript).toContain('redirect');
  await expect
    .poll(async () => (await running()).activeScript, { timeout: 40_000 })
    .not.toContain('redirect');
  await expect.poll(async () => (await running()).activeScript).toContain('Of Ann');
});

it('publishes rules on the mail server, beside what runs there', async () => {
  const path = `/mail/${await bed.mailboxOf(bed.ann)}/sieve`;
  const { status, json } = await bed.ask(`GET ${path}`, { as: bed.ann });
  expect([status, json]).toEqual([
    200,
    {
      capabilities: expect.stringContaining('fileinto'),
      quenbyExists: false,
      activeScript: '',
      scripts: [],
    },
  ]);
  const script = 'require "fileinto";\nfileinto "Archive";\n';
  const put = await bed.ask(`PUT ${path}`, { as: bed.ann, body: { script } });
  expect(put).toEqual({ status: 200, json: {} });
  expect((await bed.ask(`GET ${path}`, { as: bed.ann })).json).toMatchObject({
    quenbyExists: true,
    quenbyScript: script,
    activeScript: script,
    scripts: [{ name: 'quenby', active: true }],
  });
  const wrong = await bed.request(`PUT ${path}`, { as: bed.ann, body: { script: 'no sieve' } });
  expect([wrong.status, await wrong.text()]).toEqual([
    502,
    expect.stringMatching(/^The server rejected the generated rules/),
  ]);
});

it('leaves the mail server to whoever had their rules there first, until they want none', async () => {
  const path = `/mail/${await bed.mailboxOf(bed.ann)}/sieve`;
  const publish = (as: ServicePerson, script: string) =>
    bed.request(`PUT ${path}`, { as, body: { script } });
  const state = async (as: ServicePerson) => (await bed.ask(`GET ${path}`, { as })).json;
  await share(bed.ann, bed.ben);
  await publish(bed.ann, 'redirect "night@example.com";\n');
  expect((await state(bed.ben)).rulesOf).toBe(bed.ann.email);
  // A client that doesn't know of it.
  const refused = await publish(bed.ben, 'keep;\n');
  expect([refused.status, await refused.text()]).toEqual([
    502,
    `The mail server has the rules of ${bed.ann.email}`,
  ]);
  const { activeScript, capabilities, rulesOf } = await state(bed.ann);
  expect([activeScript, rulesOf]).toEqual(['redirect "night@example.com";\n', undefined]);

  await publish(bed.ann, SCRIPT_WITHOUT_RULES);
  expect((await publish(bed.ben, 'keep;\n')).status).toBe(200);
  expect((await state(bed.ann)).rulesOf).toBe(bed.ben.email);

  await bed.ask(`PUT /v1/mailrules/${bed.ann.email}`, { as: bed.ann, body: { rules: [stars] } });
  const nowhere = { resolveFolderPath: () => null, resolveRolePath: () => null };
  const { script } = compileRulesToSieve([{ ...stars, accountId: '' }], {
    capabilities,
    ...nowhere,
  });
  await publishPastService(bed.ann, script);
  expect((await state(bed.ben)).rulesOf).toBe(bed.ann.email);

  // She could no longer end them.
  const pages = new FormBrowser(bed.site);
  await pages.open(`/portal/mailbox?id=${await bed.mailboxOf(bed.ann)}`);
  await pages.submit({ email: bed.ann.email, password: bed.ann.password });
  await pages.submit({ change: 'take-out' });
  expect((await state(bed.ben)).rulesOf).toBeUndefined();
});

it('ends the forwards of somebody who has left as soon as it knows the new password', async () => {
  const { json } = await bed.ask('GET /v1/accounts', { as: bed.ben });
  const [{ accountId }] = json.filter(
    ({ emailAddress }: { emailAddress: string }) => emailAddress === bed.ann.email,
  );
  await publishPastService(bed.ann, 'redirect "elsewhere@example.com";\n');
  await bed.mail.changePassword(bed.ann.email, 'renewed');
  const notice = await bed.run(['mailbox', bed.ann.email, '--not-for', bed.ann.email], '');
  expect(notice).toContain('Rules may still run on the mail server');
  // The running service has tried it, too.
  await new Promise(resolve => setTimeout(resolve, 30_000));

  const pages = new FormBrowser(bed.site);
  await pages.open(`/portal/mailbox?id=${accountId}`);
  await pages.submit({ email: bed.ben.email, password: bed.ben.password });
  await pages.submit({ change: 'password', 'new-password': 'renewed' });
  const running = async () =>
    (await bed.ask(`GET /mail/${accountId}/sieve`, { as: bed.ben })).json.activeScript;
  expect(await running()).toContain('redirect');
  await expect.poll(running, { timeout: 30_000 }).not.toContain('redirect');
}, 120_000);
