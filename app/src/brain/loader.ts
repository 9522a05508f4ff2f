// Reads the brain's folder. Nothing here has data to fall back on: a bad file stops its reader, by name.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { Ajv, ValidateFunction } from 'ajv';
import { applicationFolder } from '../control-core/trust/application-folder.ts';
import { codeOf, messageOf } from '../shared/errors.ts';
import { isRecord, listOf, recordOf } from '../shared/values.ts';
import { type Brain, BrainError, type DataFile, KINDS, type Kind } from './brain-types.ts';
import { assertUniqueIdentities } from './core-identity.ts';
import { crossCheckAgents, crossCheckSignalsCombos, crossCheckSubIntents } from './cross-checks.ts';

/**
 * Compared strictly with the number in the schema, so the text "1" is refused as well.
 */
const SUPPORTED_SCHEMA_VERSION = 1;
const SCHEMA_FILE = '_schema/brain.schema.json';
const DOCTRINE_CORE_ID = 'doctrine-core';

export const defaultBrainDir = (): string => join(applicationFolder(), 'data', 'brain');

/**
 * Turns whatever `work` throws into a BrainError with words for the person. The work must be
 * synchronous: a promise that fails later would pass by this catch.
 */
function explained<T>(work: () => T, words: (error: unknown) => string): T {
  try {
    return work();
  } catch (error) {
    throw new BrainError(words(error));
  }
}

/**
 * Reading and parsing are wrapped apart, so a file that is absent and a file with a stray comma
 * get different words.
 */
function readJson(folder: string, file: string, label: string): unknown {
  const text = explained(
    () => readFileSync(join(folder, file), 'utf8'),
    (error) =>
      `Не удалось прочитать ${label} «${file}» (${codeOf(error) || messageOf(error)}). Папка: ${folder}`,
  );
  return explained(
    () => JSON.parse(text),
    (error) => `Битый JSON в файле «${file}»: ${messageOf(error)}. Проверьте запятые, кавычки и скобки.`,
  );
}

const readSchema = (folder: string) => recordOf(readJson(folder, SCHEMA_FILE, 'схему мозга'));

/** One file of the right kind; its items are not yet looked at. */
export function readDataFile<K extends Kind>(kind: K, folder = defaultBrainDir(), label = 'файл мозга') {
  const file = `${kind}.json`;
  const data = readJson(folder, file, label);
  if (!isRecord(data))
    throw new BrainError(`Файл «${file}»: ожидался объект { schemaVersion, kind, items }.`);
  // Catches a file saved under another's name, before its items are taken for the wrong type.
  if (data.kind !== kind)
    throw new BrainError(`Файл «${file}»: поле «kind» должно быть «${kind}», а указано «${data.kind}».`);
  // The cast is a promise about the outer shape alone. Until checkFile has passed the file,
  // `items` may be anything.
  return data as unknown as DataFile<K>;
}

/** Compiling costs more than all the reading, so it is done again only for a changed schema. */
let compiled: { readonly text: string; readonly validate: ValidateFunction } | undefined;

function validatorOf(schema: object): ValidateFunction {
  // The schema is read anew each time, so objects can't be compared by identity; their text can.
  // There is one place to keep a validator, so two different schemas used in turn compile each
  // time.
  const text = JSON.stringify(schema);
  if (compiled?.text === text) return compiled.validate;
  // Loaded at the first check and not with the module: if ajv is absent, the failure comes as a
  // BrainError with words, and code that needs no check still works.
  const library = explained(
    () => createRequire(import.meta.url)('ajv') as { Ajv: typeof Ajv },
    (error) =>
      `Не найден валидатор схем ajv. Без него проверить данные мозга нельзя. Подробность: ${messageOf(error)}`,
  );
  // `allErrors` gathers all the problems of a file in one message. The version keyword has to be
  // announced, because ajv in its strict mode refuses a schema with a keyword it doesn't know.
  const validate = explained(
    () => new library.Ajv({ allErrors: true, keywords: ['x-brainSchemaVersion'] }).compile(schema),
    (error) => `Схема brain.schema.json не компилируется текущим валидатором: ${messageOf(error)}`,
  );
  // Reached only after compiling has succeeded, so a failed schema doesn't take the place of a
  // working validator.
  compiled = { text, validate };
  return validate;
}

function checkFile(validate: ValidateFunction, file: DataFile<Kind>): void {
  const { kind } = file;
  if (validate(file)) return;
  // The validator keeps the errors of its latest call, so they are read before it is used again.
  // An error of `if` says merely that a branch failed, and the branch reports its own errors.
  const problems = (validate.errors ?? [])
    .filter(({ keyword }) => keyword !== 'if')
    .map(({ instancePath, message }) => `${instancePath || '(корень)'} ${message}`);
  throw new BrainError(`Файл «${kind}.json» не прошёл проверку схемой: ${problems.join('; ')}`);
}

function loadBrain(folder: string): Brain {
  // The version is checked before the data files are opened, so an incompatible schema is named as
  // the cause and not some field that it judges differently.
  const version = readSchema(folder)['x-brainSchemaVersion'];
  if (version !== SUPPORTED_SCHEMA_VERSION)
    throw new BrainError(
      `Схема мозга несовместима: файл ${SCHEMA_FILE} имеет версию «${version}», а программа рассчитана на версию ${SUPPORTED_SCHEMA_VERSION}. Обновите приложение или верните совместимую версию схемы.`,
    );
  return Object.fromEntries(KINDS.map((kind) => [kind, readDataFile(kind, folder)])) as Brain;
}

function validateBrain(brain: Brain, folder: string): void {
  const schema = readSchema(folder);
  const validate = validatorOf(schema);
  // Must come before the checks below: they go through ids and items that only the schema has
  // confirmed.
  for (const kind of KINDS) checkFile(validate, brain[kind]);
  // The schema holds its own list of agents, and both lists must have the same ids.
  const listed = recordOf(recordOf(recordOf(schema.definitions).agents).items).enum;
  crossCheckAgents(agentIds(brain), listOf(listed).map(String));
  assertUniqueIdentities(brain.core.items, BrainError);
  // Called for its refusal, the text is not used: a missing shared block is found while loading
  // and not when a prompt is put together.
  doctrineCore(brain);
}

/**
 * Nothing is kept between calls except the compiled validator, so each call sees the files as they
 * are now.
 */
export function loadAndValidate(folder = defaultBrainDir()): Brain {
  const brain = loadBrain(folder);
  validateBrain(brain, folder);
  return brain;
}

export const agentIds = (brain: Brain): string[] => brain.agents.items.map(({ id }) => id);

/** The rules that all specialists share. */
export function doctrineCore({ doctrine: { items } }: Brain): string {
  const block = items.find(({ id }) => id === DOCTRINE_CORE_ID);
  if (block) return block.body;
  throw new BrainError(
    `Файл «doctrine.json»: нет блока с id «${DOCTRINE_CORE_ID}» — общий блок доктрины подать нечем. Есть блоки: ${items.map(({ id }) => id).join(', ')}`,
  );
}

function loadDataItems<K extends Kind>(folder: string, kind: K, label: string, emptyTail: string) {
  const file = readDataFile(kind, folder, label);
  // The schema comes before the count, since `items` is not known to be a list until then. A list
  // can satisfy it and still be empty, which the next line refuses.
  checkFile(validatorOf(readSchema(folder)), file);
  if (file.items.length === 0) throw new BrainError(`Файл «${kind}.json»: ${emptyTail}`);
  return file.items;
}

/**
 * Doesn't compare itself with the combos: loadCombos does that and calls this function, so a call
 * back would never end.
 */
export const loadSignals = (folder = defaultBrainDir()) =>
  loadDataItems(
    folder,
    'signals',
    'файл сигналов роутера',
    'список доменов (items) пуст — выбирать не из чего.',
  );

export function loadCombos(folder = defaultBrainDir()) {
  const combos = loadDataItems(folder, 'combos', 'файл связок', 'список связок (items) пуст.');
  crossCheckSignalsCombos(loadSignals(folder), combos);
  return combos;
}

/**
 * Pulls in the profiles, the combos and, through them, the signals, so a fault in one of those
 * files stops the sub-intents too.
 */
export function loadSubIntents(folder = defaultBrainDir()) {
  const rules = loadDataItems(
    folder,
    'sub-intents',
    'файл под-намерений ступени 2',
    'список доменов (items) пуст — сужать состав специалистов нечем.',
  );
  const profiles = loadDataItems(folder, 'profiles', 'файл профилей', 'список профилей (items) пуст.');
  crossCheckSubIntents(rules, loadCombos(folder), profiles);
  return rules;
}

/** Reads at the first use and keeps what it read; a failure is not kept. */
export function atFirstUse<T>(read: () => T): () => T {
  // A read that throws leaves this unset, and the next call tries again. After a success all
  // callers get the same object, so they must not change it, and later edits of the files are not
  // seen.
  let kept: T | undefined;
  return () => {
    kept ??= read();
    return kept;
  };
}
