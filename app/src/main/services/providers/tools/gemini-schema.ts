// A tool's schema as Google's function declarations take it: a small part of JSON Schema, and any other field gets
// the whole request refused.
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';

type Schema = Readonly<Record<string, unknown>>;

/**
 * Only these are copied as they stand, and only where they are set. Type, enum, nullable, items,
 * properties, required and the one format are worked out apart. A field in neither group, such as
 * `additionalProperties`, is dropped.
 */
const KEPT = [
  ...['description', 'default', 'pattern', 'minimum', 'maximum', 'minLength', 'maxLength'],
  ...['minItems', 'maxItems', 'minProperties', 'maxProperties'],
];
/**
 * Arrays are missing for a reason: an array without `items` gets them translated from an empty
 * schema, which comes back to this list. With 'array' in it, that would never end.
 */
const ANY_VALUE: readonly Schema[] = ['string', 'number', 'boolean', 'object'].map((type) => ({ type }));

export function geminiSchema(root: Schema): Schema {
  /** `open`: the references that this schema stands in. One that leads back into itself ends as any object. */
  function translate(given: Schema, open: readonly string[]): Schema {
    const ref = textOf(given.$ref);
    if (open.includes(ref)) return { type: 'object' };
    const within = ref ? [...open, ref] : open;
    const schema = flattened(given, root);
    const types = [schema.type ?? []].flat().map(textOf);
    const values = 'const' in schema ? [schema.const] : listOf(schema.enum);
    const options = optionsOf(schema, types);
    const nullable = [...types, ...options.map(({ type }) => type)].includes('null') || values.includes(null);
    const real = options.filter(({ type }) => type !== 'null');
    // The null flag goes into each option, because the record around `anyOf` carries nothing else.
    // An option's own description wins over the shared one.
    if (real.length > 1)
      return {
        anyOf: real.map((option) =>
          translate({ ...(nullable && { nullable }), description: schema.description, ...option }, within),
        ),
      };
    // One option left is no choice, so it is merged in. `bare` takes off the options just weighed;
    // with them still there, this step would repeat without end. `['string', 'null']` becomes a
    // string with `nullable`.
    if (real[0]) return translate({ ...bare(schema), ...real[0], ...(nullable && { nullable }) }, within);

    const type = types.find((each) => each !== 'null') ?? typeOf(schema, values);
    if (!type) return translate({ description: schema.description, anyOf: ANY_VALUE }, within);
    return {
      type,
      ...((nullable || schema.nullable === true) && { nullable: true }),
      ...Object.fromEntries(KEPT.flatMap((key) => (schema[key] === undefined ? [] : [[key, schema[key]]]))),
      ...valuesOf(type, values, textOf(schema.description)),
      ...(type === 'string' && schema.format === 'date-time' && { format: 'date-time' }),
      ...(type === 'array' && { items: translate(recordOf(schema.items), within) }),
      ...(type === 'object' && membersOf(schema, (member) => translate(member, within))),
    };
  }
  return translate(root, []);
}

/** With its reference looked up, and all that it must be at once in one record. */
function flattened(schema: Schema, root: Schema, seen: readonly unknown[] = []): Schema {
  const { $ref, allOf, ...own } = schema;
  if (!$ref && !allOf) return own;
  const [, group = '', name = ''] = /^#\/(\$defs|definitions)\/([^/]+)$/.exec(textOf($ref)) ?? [];
  // A definition that leads back to itself by `$ref` or `allOf` alone adds nothing the second time
  // round. Loops through members or items are caught by `open` instead.
  const target = seen.includes($ref) ? {} : recordOf(recordOf(root[group])[name]);
  const others = [target, ...listOf(allOf).map(recordOf)];
  // The schema's own fields stand first and win, as the record is assembled from the back: a
  // description beside a `$ref` replaces the definition's. Members and required names of all parts
  // are put together.
  const parts = [own, ...others.map((part) => flattened(part, root, [...seen, $ref]))];
  return {
    ...Object.assign({}, ...parts.toReversed()),
    properties: Object.assign({}, ...parts.map(({ properties }) => properties)),
    required: parts.flatMap(({ required }) => listOf(required)),
  };
}

const bare = ({ type: _type, anyOf: _anyOf, oneOf: _oneOf, ...rest }: Schema): Schema => rest;

/** The kinds of value that it may be, if there are several. Options that only add a condition are none. */
function optionsOf(schema: Schema, types: readonly string[]): Schema[] {
  if (types.length > 1) return types.map((type) => ({ ...bare(schema), type }));
  const options = [...listOf(schema.anyOf), ...listOf(schema.oneOf)].map(recordOf);
  const isKind = (option: Schema) =>
    ['type', '$ref', 'const', 'enum', 'properties', 'anyOf', 'oneOf', 'allOf'].some((key) => key in option);
  return options.every(isKind) ? options : [];
}

function typeOf({ properties, items }: Schema, values: readonly unknown[]): string | undefined {
  // A merged schema has `properties` even when no part gave any, so an empty record says nothing
  // about the type.
  if (isRecord(properties) && Object.keys(properties).length > 0) return 'object';
  if (items) return 'array';
  const kind = typeof values.find((value) => value !== null);
  return ['string', 'number', 'boolean'].find((each) => each === kind);
}

/** Only texts can be listed. Other values stand in the description. */
function valuesOf(type: string, values: readonly unknown[], description: string): Schema {
  const real = values.filter((value) => value !== null && value !== '');
  if (real.length === 0) return {};
  if (type === 'string') return { enum: real.map(String) };
  return { description: `${description} One of: ${JSON.stringify(real)}`.trim() };
}

function membersOf({ properties, required }: Schema, translate: (member: Schema) => Schema): Schema {
  const members = Object.entries(recordOf(properties));
  // Names without a member are taken out, and so are doubles, which merging can bring. `['a',
  // 'b']` with only `a` described leaves `['a']`.
  const names = new Set(listOf(required).filter((name) => members.some(([known]) => known === name)));
  return {
    ...(members.length > 0 && {
      properties: Object.fromEntries(members.map(([name, member]) => [name, translate(recordOf(member))])),
    }),
    ...(names.size > 0 && { required: [...names] }),
  };
}
