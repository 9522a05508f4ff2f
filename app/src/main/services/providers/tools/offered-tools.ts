// What a service gets of a turn's tools. A schema that one of them doesn't take costs the whole request.
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { geminiSchema } from './gemini-schema.ts';
import type { FunctionTool, OfferedTool } from './tool-types.ts';

type Schema = Readonly<Record<string, unknown>>;

/** The most that OpenAI takes. The others don't say. */
const TOOLS_MAX = 128;
const TYPES = ['string', 'number', 'integer', 'boolean', 'array', 'object', 'null'];
/** OpenAI takes none of these around a tool's whole input. */
const NOT_AT_ROOT = ['anyOf', 'oneOf', 'allOf', 'enum', 'not'];

/** The workspace's own tools stand first, so a limit cuts the person's. `leftOut`: the servers that lost some. */
export function offeredTools(providerId: string, given: readonly OfferedTool[]) {
  const tools: FunctionTool[] = [];
  const leftOut = new Set<string>();
  for (const { type, function: declared, server } of given) {
    const parameters = inputSchemaOf(declared.parameters);
    if (!parameters || tools.length === TOOLS_MAX) leftOut.add(server ?? declared.name);
    else tools.push({ type, function: { ...declared, ...parametersFor(providerId, parameters) } });
  }
  return { tools, leftOut: [...leftOut] };
}

/** Gemini wants no schema at all for a tool without input. */
function parametersFor(providerId: string, schema: Schema): { parameters: object | undefined } {
  if (providerId !== 'gemini') return { parameters: schema };
  return {
    parameters: Object.keys(recordOf(schema.properties)).length > 0 ? geminiSchema(schema) : undefined,
  };
}

/** The schema with what strict services miss in it; nothing for one that can't be mended. */
function inputSchemaOf(schema: unknown): Schema | undefined {
  if (!isSound(schema)) return undefined;
  const { type = 'object', ...rest } = completed(schema);
  const kept = Object.entries(rest).filter(([key]) => !NOT_AT_ROOT.includes(key));
  return type === 'object' ? { type, properties: {}, ...Object.fromEntries(kept) } : undefined;
}

const LISTS = ['anyOf', 'oneOf', 'allOf', 'prefixItems'];
const RECORDS = ['properties', '$defs', 'definitions'];

function isSound(schema: unknown): boolean {
  if (!isRecord(schema)) return schema === true;
  const inner = [
    ...[schema.items ?? []].flat(),
    ...LISTS.flatMap((key) => listOf(schema[key])),
    ...RECORDS.flatMap((key) => Object.values(recordOf(schema[key]))),
  ];
  return [schema.type ?? []].flat().every((type) => TYPES.includes(textOf(type))) && inner.every(isSound);
}

function completed(schema: unknown): Schema {
  const done: Record<string, unknown> = { ...recordOf(schema) };
  if ([done.type].flat().includes('array') || done.items) {
    // Some describe each place of a list apart.
    const places = [done.items ?? done.prefixItems ?? []].flat();
    done.items = completed(places.length > 1 ? { anyOf: places } : places[0]);
    delete done.prefixItems;
  }
  for (const key of LISTS) if (key in done) done[key] = listOf(done[key]).map(completed);
  for (const key of RECORDS)
    if (key in done)
      done[key] = Object.fromEntries(
        Object.entries(recordOf(done[key])).map(([name, inner]) => [name, completed(inner)]),
      );
  return done;
}
