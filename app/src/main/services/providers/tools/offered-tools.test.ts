/*
 * Puts made-up tools and the workspace's own through `offeredTools` and compares what comes out
 * for a service. `schemaFor` sets one member into an object and gives back the parameters of that
 * single tool, so a case needs just the member and its expected form. Whole sets also go to
 * `faultOfTools`, which must find nothing.
 */
import { expect, test } from 'vitest';
import { faultOfTools } from '../../../../../test/doubles/provider-schemas.ts';
import { specs } from '../../tasks/tools/tool-catalog.ts';
import { offeredTools } from './offered-tools.ts';
import type { OfferedTool } from './tool-types.ts';

const toolOf = (name: string, parameters: object, server?: string): OfferedTool => ({
  type: 'function',
  function: { name, description: name, parameters },
  ...(server && { server }),
});
const schemaFor = (provider: string, member: object, definitions = {}) =>
  offeredTools(provider, [toolOf('tool', { type: 'object', properties: { member }, ...definitions })])
    .tools[0]?.function.parameters;

test.each(['openai', 'gemini', 'grok'])("%s takes every tool of the workspace's own", (provider) => {
  // The tools for all four abilities and those for none go in together. Their sum has to stay
  // within 128, or the last would be left out and the lengths differ.
  const own = [{ fileEdit: true, fileRead: true, commandExecute: true, specialists: true }, {}].flatMap(
    (can) => specs(can).map(({ name, inputSchema }) => toolOf(name, inputSchema)),
  );
  const { tools, leftOut } = offeredTools(provider, own);
  expect([tools.length, leftOut, faultOfTools(provider, tools)]).toEqual([own.length, [], undefined]);
});

/**
 * `next` points back to its own definition, so it ends as a plain object. `size` has no type and
 * gets number from its 3.
 */
const node = { type: 'object', properties: { next: { $ref: '#/$defs/node' }, size: { const: 3 } } };
test.each([
  ['a value or nothing', { type: ['string', 'null'] }, { type: 'string', nullable: true }],
  ['one word', { const: 'a' }, { type: 'string', enum: ['a'] }],
  ['numbers to choose from', { enum: [1, 2] }, { type: 'number', description: 'One of: [1,2]' }],
  [
    'two kinds',
    {
      description: 'Id',
      oneOf: [
        { type: 'integer', minimum: 1 },
        { type: 'string', format: 'uuid' },
      ],
    },
    {
      anyOf: [
        { type: 'integer', description: 'Id', minimum: 1 },
        { type: 'string', description: 'Id' },
      ],
    },
  ],
  [
    'conditions beside a record',
    {
      type: 'object',
      properties: { a: { type: 'array' } },
      anyOf: [{ required: ['a'] }],
      required: ['a', 'b'],
    },
    {
      type: 'object',
      properties: { a: { type: 'array', items: { anyOf: expect.any(Array) } } },
      required: ['a'],
    },
  ],
  [
    'a chain',
    { $ref: '#/$defs/node' },
    {
      type: 'object',
      properties: { next: { type: 'object' }, size: { type: 'number', description: 'One of: [3]' } },
    },
  ],
])("Gemini's form of %s", (_, member, translated) => {
  const schema = schemaFor('gemini', member, { $defs: { node } });
  expect(schema).toEqual({ type: 'object', properties: { member: translated } });
});

test('what no service takes is left out, and its server named; the first 128 tools go', () => {
  const fine = Array.from({ length: 130 }, (_, n) => toolOf(`tool${n}`, { type: 'object' }, 'many'));
  // The first fails because a tool's input must be an object, the second because `date` is no
  // known type. Though they stand first, they use up none of the 128 places. Of the 130 sound
  // tools two are over, and their server is named once.
  const broken = [{ type: 'array' }, { type: 'object', properties: { when: { type: 'date' } } }];
  const given = [...broken.map((schema) => toolOf('broken', schema, 'odd')), ...fine];
  const { tools, leftOut } = offeredTools('openai', given);
  expect([tools.length, tools[0]?.function.parameters, leftOut, faultOfTools('openai', tools)]).toEqual([
    128,
    { type: 'object', properties: {} },
    ['odd', 'many'],
    undefined,
  ]);
});
