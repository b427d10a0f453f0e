import { expect, it } from 'vitest';
import { ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();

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
    activeScript: script,
    scripts: [{ name: 'quenby', active: true }],
  });
  const wrong = await bed.request(`PUT ${path}`, { as: bed.ann, body: { script: 'no sieve' } });
  expect([wrong.status, await wrong.text()]).toEqual([
    502,
    expect.stringMatching(/^The server rejected the generated rules/),
  ]);
});
