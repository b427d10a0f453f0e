import { PassThrough } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { DeltaPrinter, type Delta } from './deltas';
import { ClientOutput } from './line-protocol';

const delta = (type: Delta['type'], fields: object): Delta => ({
  type,
  modelClass: 'Message',
  modelJSONs: [{ id: 'a', ...fields, __cls: 'Message' }],
});

const linesIn = async (stream: PassThrough) => {
  stream.end();
  const lines = (await text(stream)).trimEnd().split('\n');
  return lines.map(line => JSON.parse(line) as Delta);
};

it.each<[string, Delta['type'], object]>([
  ['is read at once', 'persist', { fullSyncComplete: true, body: 'Hello', unread: false }],
  ['is removed at once', 'unpersist', { unread: false }],
])('says what is new about a message once when it %s', async (_name, type, expected) => {
  const stream = new PassThrough();
  const printer = new DeltaPrinter(new ClientOutput(stream));
  printer.soon([delta('persist', { fullSyncComplete: true, body: 'Hello', unread: true })]);
  printer.now([delta(type, { unread: false })]);
  printer.flush();
  expect(await linesIn(stream)).toEqual([delta(type, expected)]);
});

it('tells of messages before their conversations, and at the end of what is gone', async () => {
  const stream = new PassThrough();
  const printer = new DeltaPrinter(new ClientOutput(stream));
  const change = (type: Delta['type'], modelClass: string, id: string): Delta => ({
    ...{ type, modelClass },
    modelJSONs: [{ id, __cls: modelClass }],
  });
  // Whoever reads a conversation that becomes part of another one follows its messages there.
  printer.soon([change('unpersist', 'Thread', 'other'), change('persist', 'Thread', 'starred')]);
  printer.soon([change('persist', 'Message', 'answer'), change('persist', 'Thread', 'older')]);
  printer.soon([change('unpersist', 'Thread', 'newer')]);
  printer.flush();
  const told = await linesIn(stream);
  expect(told.map(({ type, modelClass }) => `${type} ${modelClass}`)).toEqual([
    ...['persist Message', 'persist Thread', 'unpersist Thread'],
  ]);
});
