/*
 * Keeps the settings that new composer windows start from. loadDefaults fills the shared objects
 * in place, from storage and fixed values, and the seed functions copy them into one window. A
 * window seeded before loadDefaults has run gets an empty config. Claude's access mode and the
 * Codex settings are read back from storage, while Claude's model and effort start from fixed
 * values.
 */
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { type ComposerConfig, cInst, xInst } from '../state/windows.ts';
import { ACCESS_PREBOOT_DEFAULT, levelFromSaved } from './access-list.ts';
import { DEFAULT_MODEL, isEffort, modelsOf } from './models.ts';

const CODEX_KEY = 'codex:cfg';

/** What the next new window starts from. A window's own copy never changes with them. */
export const claudeCfg: ComposerConfig = {};
export const codexCfg: ComposerConfig = {};
export const claudeWeb = { on: true };

/**
 * An empty stored string counts as nothing saved, because of the ||.
 */
const getModePersist = (): string => readStored('claude:mode') || ACCESS_PREBOOT_DEFAULT;
export const setModePersist = (id: string): void => writeStored('claude:mode', id);
export const saveCodexCfg = (): void => writeStored(CODEX_KEY, JSON.stringify(codexCfg));

export function loadDefaults(): void {
  Object.assign(claudeCfg, {
    mode: getModePersist(),
    model: DEFAULT_MODEL.claude,
    autoModel: true,
    lastAutoModel: DEFAULT_MODEL.claude,
    effort: 'medium',
    autoEffort: true,
    lastAutoEffort: 'medium',
  });
  Object.assign(codexCfg, getCodexCfgPersist());
}

/** Each stored field is taken only when it still makes sense. */
export function getCodexCfgPersist(): Required<Omit<ComposerConfig, 'mode' | 'subModel' | 'webSearch'>> {
  const saved = readStoredRecord(CODEX_KEY);
  const models = modelsOf('codex').map(({ id }) => id);
  // A stored model that is no longer in the list gives way to the default.
  const model = (value: unknown) =>
    models.includes(value as string) ? (value as string) : DEFAULT_MODEL.codex;
  const effort = (value: unknown) => (isEffort(value) ? value : 'low');
  // Only a real boolean counts; a missing field means on.
  const on = (value: unknown) => (typeof value === 'boolean' ? value : true);
  return {
    model: model(saved.model),
    effort: effort(saved.effort),
    sandbox: levelFromSaved(saved.sandbox),
    web: on(saved.web),
    autoEffort: on(saved.autoEffort),
    lastAutoEffort: effort(saved.lastAutoEffort),
    autoModel: on(saved.autoModel),
    lastAutoModel: model(saved.lastAutoModel),
  };
}

export function seedClaudeCfg(instanceId: string): void {
  const inst = cInst(instanceId);
  // A copy, so that a later change in this window leaves the defaults and the other windows alone.
  inst.cfg = { ...claudeCfg };
  inst.web = claudeWeb.on;
}

export function seedCodexCfg(instanceId: string): void {
  xInst(instanceId).cfg = { ...codexCfg };
}
