import { expect, it } from 'vitest';
import { publishQuenbyScript } from '../../app/src/browser/managesieve/operations';
import { ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();

it('ends the forwards of somebody who may no longer use the mailbox', async () => {
  const path = `/mail/${await bed.mailboxOf(bed.ben)}/sieve`;
  const script = 'redirect "elsewhere@example.com";\n';
  await bed.ask(`PUT ${path}`, { as: bed.ben, body: { script } });
  await bed.run(['mailbox', bed.ben.email, '--for', bed.ann.email], '');
  const [offered] = (await bed.ask('GET /v1/mailboxes/available', { as: bed.ann })).json;
  await bed.ask('POST /v1/mailboxes/available', { as: bed.ann, body: { id: offered.id } });

  const stars = {
    ...{ id: 'r', name: 'Of Ann', conditionMode: 'all', disabled: false },
    conditions: [{ templateKey: 'subject', comparatorKey: 'contains', value: 'Lunch' }],
    actions: [{ templateKey: 'star' }],
  };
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
  const { host } = bed.mail.imap;
  const login = { host, username: bed.ben.email, password: bed.ben.password };
  await publishQuenbyScript({ ...login, allowsUnprovenCertificate: true }, script);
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
