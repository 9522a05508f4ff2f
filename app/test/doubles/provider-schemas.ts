// Which tools the real providers refuse. One faulty schema costs the whole request.
import { isRecord, listOf, recordOf, textOf } from '../../src/shared/values.ts';

type Schema = Readonly<Record<string, unknown>>;

const TOOLS_MAX = 128;
const TYPES = ['string', 'number', 'integer', 'boolean', 'array', 'object'];
/**
 * Anchored at both ends, so a field has to match as a whole. The last group covers names such as
 * `minimum`, `maxLength` and `minItems`, while `additionalProperties`, `$ref` or `oneOf` match
 * nothing and are refused.
 */
const GEMINI_FIELDS =
  /^(type|format|title|description|nullable|enum|items|properties|required|anyOf|default|example|pattern|propertyOrdering|(min|max)(imum|Length|Items|Properties))$/;

/** Every schema in this one, with its path. */
function* schemasIn(schema: Schema, path: string): Generator<[Schema, string]> {
  // The schema itself comes before its inner ones, so the first fault reported is the outermost. A
  // list of objects `tags` with a field `id`, in a tool `save`, gives `save`, `save.tags`,
  // `save.tags.items`, `save.tags.items.id`.
  yield [schema, path];
  for (const [name, inner] of Object.entries(recordOf(schema.properties)))
    yield* schemasIn(recordOf(inner), `${path}.${name}`);
  if (isRecord(schema.items)) yield* schemasIn(schema.items, `${path}.items`);
  for (const inner of listOf(schema.anyOf)) yield* schemasIn(recordOf(inner), `${path}.anyOf`);
}

/** Why a request with these function tools is refused; nothing when they are in order. */
export function faultOfTools(provider: string, tools: readonly unknown[]): string | undefined {
  if (tools.length > TOOLS_MAX) return `Invalid 'tools': array too long, at most ${TOOLS_MAX}.`;
  for (const tool of tools) {
    // A tool may keep its name and parameters under `function` or directly on itself; both forms
    // are read alike.
    const { name, parameters } = recordOf(recordOf(tool).function ?? tool);
    if (parameters === undefined) continue;
    const root = recordOf(parameters);
    // An object without `properties` passes for gemini but is a fault for the others. This holds
    // for the root only; deeper objects are not asked for `properties`.
    const isOpen = provider !== 'gemini' && !('properties' in root);
    if (isOpen || root.type !== 'object')
      return `Invalid schema for function '${name}': object schema missing properties.`;
    for (const [schema, path] of schemasIn(root, textOf(name))) {
      const fault = provider === 'gemini' ? faultForGemini(schema) : faultForOthers(schema);
      if (fault) return `Invalid schema at '${path}': ${fault}`;
    }
  }
  return undefined;
}

function faultForOthers({ type, items }: Schema): string | undefined {
  // Brings the three forms of `type` to one list: missing gives [], 'string' gives ['string'], and
  // ['string', 'null'] stays as it is. An empty list has no unknown type, so a schema without a
  // type passes here.
  const types = [type ?? []].flat();
  if (types.some((each) => each !== 'null' && !TYPES.includes(textOf(each)))) return `unknown type ${type}.`;
  return types.includes('array') && !items ? 'array schema missing items.' : undefined;
}

function faultForGemini(schema: Schema): string | undefined {
  const { type, format, items, properties, required, anyOf } = schema;
  const unknown = Object.keys(schema).find((field) => !GEMINI_FIELDS.test(field));
  if (unknown) return `Unknown name "${unknown}": Cannot find field.`;
  // Returns before the type check, because a schema with `anyOf` may have no `type` beside it. Its
  // branches are still checked, since `schemasIn` yields each of them.
  if (anyOf) return Object.keys(schema).length > 1 ? 'any_of must be the only field set.' : undefined;
  if (!TYPES.includes(textOf(type))) return `Proto field is not repeating, or has no type: ${type}.`;
  if (type === 'string' && format && format !== 'enum' && format !== 'date-time')
    return "only 'enum' and 'date-time' are supported for STRING type.";
  if (listOf(schema.enum).some((value) => !textOf(value)) || (schema.enum && type !== 'string'))
    return 'enum takes texts only, and none that is empty.';
  if (type === 'array' && !items) return 'items: missing field.';
  const strange = listOf(required).find((name) => !Object.hasOwn(recordOf(properties), textOf(name)));
  return strange ? `required: property "${strange}" is not defined.` : undefined;
}
