// The one system that every agent is told to use, and what the editor asks of the main process.

import { existsSync, mkdirSync, watchFile } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { designBridge } from '../../../shared/channels/design.ts';
import { dsFileText, isDesignSystemFile } from '../../../shared/design/document.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { isThere } from '../../core/safe/index.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { inNewPlace, onProjectMove, recordFile } from '../files/index.ts';
import { colorScale, validBrand } from './colour-scale.ts';
import { BUILT_IN, readFields, readShipped, shippedFile } from './design-data.ts';
import { digestOf } from './design-digest.ts';
import { appCssText, builtinCopy } from './owner-look.ts';

const STATE_VERSION = 2;
const WATCH_MS = 1000;
const NO = { ok: false } as const;

interface DesignDeps {
  getUserDataDir(): string;
  isOwner(): boolean;
  send(channel: string): void;
  /** Replaces a file so that a crash leaves the old text or the new one. */
  writeWhole(path: string, text: string): void;
  /** The same for a file that isn't there yet: on a full disk none appears. */
  writeNew(path: string, text: string): void;
}

const isAccepted = (path: unknown): path is string =>
  typeof path === 'string' && isAbsolute(path) && isDesignSystemFile(path) && path.length < 1024;

/** The built-in system without the product's logo, under the first free name. */
function createOwnSystem(store: string, writeNew: DesignDeps['writeNew']): string {
  mkdirSync(store, { recursive: true, mode: 0o700 });
  const { brand: _logo, ...template } = readShipped(BUILT_IN);
  const pathOf = (name: string) => join(store, `${name}.design.json`);
  let name = t('main.design.myName');
  for (let n = 2; existsSync(pathOf(name)); n += 1) name = `${t('main.design.myName')} ${n}`;
  const system = { ...template, name, description: t('main.design.myDescription') };
  writeNew(pathOf(name), dsFileText(system));
  return pathOf(name);
}

export function createDesignDefault(deps: DesignDeps) {
  const store = join(deps.getUserDataDir(), 'design');
  const stateFile = recordFile(() => join(deps.getUserDataDir(), 'design-default.json'), {
    damaged: 'setAside',
    mode: 0o600,
  });
  const copy = join(store, BUILT_IN);
  let current: string | null = null;
  let hasCopy = false;
  let cache = { key: '', text: '' };

  /** When the write fails, the choice holds until the workspace quits. */
  function choose(path: string | null) {
    current = path;
    attempt('[design] default', () => stateFile.write({ path, v: STATE_VERSION }));
  }

  function readDigest(path: string): string {
    const stats = statSync(path);
    const key = `${path}:${stats.mtimeMs}`;
    if (!stats.isFile()) return '';
    if (cache.key !== key) cache = { key, text: digestOf(readFields(path)) };
    return cache.text;
  }

  function keepOwnerCopy(): void {
    builtinCopy(shippedFile(BUILT_IN), copy, deps.writeWhole);
    hasCopy = true;
    watchFile(copy, { interval: WATCH_MS, persistent: false }, () =>
      deps.send(designBridge.onDesignAppCss.channel),
    );
  }

  function restore(): void {
    const { path, v } = stateFile.read();
    current = isAccepted(path) ? path : null;
    // An earlier version made the built-in system the default without asking.
    if (v !== STATE_VERSION) choose(hasCopy && current === copy ? null : current);
  }

  function create() {
    try {
      const path = createOwnSystem(store, deps.writeNew);
      choose(path);
      return { ok: true, path } as const;
    } catch (error) {
      return { ok: false, why: whyNotSaved(error) } as const;
    }
  }

  function catalog() {
    const read = (name: string) => readShipped(`${name}.json`);
    return { ok: true, catalog: read('catalog'), library: read('library') } as const;
  }

  /** What agents are told. One that was thrown away has no window left in which it could be unmarked. */
  const currentPath = () => (current && isThere(current) ? current : null);

  function register(registry: Registry): void {
    if (deps.isOwner()) attempt('[design] built-in copy', keepOwnerCopy);
    restore();
    onProjectMove((from, to) => {
      const { path } = inNewPlace({ path: current }, from, to);
      if (path !== current) choose(path);
    });
    serve(registry, designBridge, {
      designDefaultGet: () => ({ ok: true, path: currentPath() }),
      designDefaultSet(_event, path) {
        const ok = path === null || isAccepted(path);
        if (ok) choose(path);
        return { ok, path: current };
      },
      designCreate: create,
      designScale: (_event, colour) => (validBrand(colour) ? { ok: true, steps: colorScale(colour) } : NO),
      designCatalog: () => orElse(catalog, undefined) ?? NO,
      designAppPath: () => (hasCopy && deps.isOwner() ? { ok: true, path: copy } : NO),
      designAppCss: () => ({
        ok: true,
        css: deps.isOwner() ? orElse(() => appCssText(readFields(copy)), '') : '',
      }),
    });
  }

  return {
    register,
    currentPath,
    storeDir: () => (orElse(() => statSync(store).isDirectory(), false) ? store : null),
    digest: () => orElse(() => (current ? readDigest(current) : ''), ''),
  };
}
