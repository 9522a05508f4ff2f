import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../../shared/errors.ts';
import { isRecord, listOf, textOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { pathResolved, redactSecrets, resolveSafe } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { type Seal, writeSealed } from '../files/index.ts';

interface Store {
  version: number;
  /** Once true, the window's own lists add nothing any more. */
  initialized: boolean;
  roots: string[];
}

let seal: Seal | undefined;
let cache: Store | undefined;
/** Set after damage: what the window sends then is exactly what must not be trusted. */
let strict = false;
/** The list could not be read this time: it is set aside before another one takes its place. */
let unread = false;

export function init(deps: { readonly seal?: Seal }): void {
  seal = deps.seal;
  cache = undefined;
  strict = false;
  unread = false;
}

/** Adds a folder that the person chose in a way the window can't fake. Throws when the disk doesn't take the list. */
export function approve(path: string): void {
  const store = load();
  const { roots } = store;
  if (!add(store, [path])) return;
  try {
    save(store);
  } catch (error) {
    // Open until the next start, it would be called missing then.
    store.roots = roots;
    throw error;
  }
}

export function isApprovedRoot(path: string, real = resolveSafe(path)): boolean {
  return load().roots.includes(real);
}

/** A link stands where the approved folder was, and leads to one that the person has not chosen. */
export function leadsElsewhere(path: string, real = resolveSafe(path)): boolean {
  return load().roots.includes(path) && !isApprovedRoot(path, real);
}

/** Tells the approved folders from the rest. `seedPaths`, all the window's projects, count at the first start only. */
export function gate(
  paths: unknown,
  seedPaths?: unknown,
  realOf = resolveSafe,
): { accepted: string[]; rejected: string[] } {
  const [asked, seeds] = [textsOf(paths), textsOf(seedPaths)];
  const store = load();
  if (!store.initialized) {
    // An empty first call would lock an empty list for good.
    if (asked.length + seeds.length === 0) return { accepted: [], rejected: [] };
    store.initialized = true;
    add(store, [...asked, ...seeds], realOf);
    keep(store);
    return { accepted: asked, rejected: [] };
  }
  if (store.roots.length === 0 && !strict && add(store, seeds, realOf)) keep(store);
  const accepted = asked.filter((path) => isApprovedRoot(path, realOf(path)));
  return { accepted, rejected: asked.filter((path) => !accepted.includes(path)) };
}

function add(store: Store, paths: readonly string[], realOf = resolveSafe): boolean {
  const before = store.roots.length;
  const real = paths.map((path) => realOf(path)).filter(pathResolved);
  store.roots = [...new Set([...store.roots, ...real])];
  return store.roots.length > before;
}

function load(): Store {
  cache ??= read();
  return cache;
}

function read(): Store {
  const file = storeFile();
  const marker = markerFile();
  if (seal && !(seal.intact(file) && seal.intact(marker))) {
    return strictStore('changed outside the app after the seal check');
  }
  const wasInitialized = existsSync(marker);
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if (isMissing(error)) {
      return wasInitialized
        ? strictStore('реестр корней пропал, но маркер инициализации есть')
        : emptyStore();
    }
    unread = true;
    tell('сбой чтения реестра корней:', error);
    return wasInitialized ? strictStore('реестр корней не читается') : emptyStore();
  }
  try {
    const store = parse(text);
    // The marker stands only beside an initialized list: this one was changed, and must not be seeded again.
    if (wasInitialized && !store.initialized) throw new Error('initialized');
    if (store.initialized) mark();
    return store;
  } catch (error) {
    quarantine();
    if (wasInitialized) return strictStore('битый реестр корней при наличии маркера инициализации');
    tell('битый реестр корней (маркера нет) — миграционный старт:', error);
    return emptyStore();
  }
}

function parse(text: string): Store {
  const given: unknown = JSON.parse(text);
  if (!isRecord(given)) throw new Error('no record');
  const store = emptyStore();
  if (typeof given.version === 'number') store.version = given.version;
  store.initialized = given.initialized === true;
  // They are real paths. Resolved anew, a folder that was replaced by a link would open what the link points to.
  store.roots = textsOf(given.roots);
  return store;
}

function emptyStore(): Store {
  return { version: 1, initialized: false, roots: [] };
}

function strictStore(reason: string): Store {
  strict = true;
  const advice = 'список корней пуст — переодобрите папки через «выбрать папку» в настройках';
  warn(`[approved-roots] СТРОГИЙ РЕЖИМ (${reason}): ${advice}`);
  return { ...emptyStore(), initialized: true };
}

/** Set aside, never deleted. */
function quarantine(): void {
  try {
    renameSync(storeFile(), `${storeFile()}.corrupt`);
    seal?.stamp(storeFile());
  } catch (error) {
    tell('не удалось увести битый реестр в .corrupt:', error);
  }
}

function save(store: Store): void {
  if (unread) quarantine();
  unread = false;
  writeSealed(storeFile(), JSON.stringify(store), 0o600, seal);
  if (store.initialized) mark();
}

/** What the window's own lists have added they add again at the next start. */
function keep(store: Store): void {
  try {
    save(store);
  } catch (error) {
    tell('не удалось сохранить реестр корней:', error);
  }
}

/** Says by its presence that the list was initialized, also when the list itself is damaged or gone. */
function mark(): void {
  const marker = markerFile();
  if (existsSync(marker)) return;
  try {
    writeSealed(marker, '', 0o600, seal);
  } catch (error) {
    tell('не удалось сохранить маркер инициализации:', error);
  }
}

function storeFile(): string {
  return join(userDataDir(), 'project-roots.json');
}

function markerFile(): string {
  return join(userDataDir(), 'project-roots.initialized');
}

function textsOf(list: unknown): string[] {
  return listOf(list).map(textOf).filter(Boolean);
}

function tell(what: string, error: unknown): void {
  warn(`[approved-roots] ${what}`, redactSecrets(messageOf(error)));
}
