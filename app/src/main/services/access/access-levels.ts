import type { AccessLevel, CodexSandbox, LevelId } from '../../../shared/channels/access.ts';

export { type AskDeps, type AskInput, alwaysAsk, opensPackedSecret } from './always-ask.ts';
export { isSystemReadPath } from './system-read-path.ts';
export { toolPathOperands, webStep, webStepFree } from './tool-input.ts';

/** The one list of access levels, from the narrowest to the widest. */
export const LEVELS: readonly AccessLevel[] = [
  {
    id: 'plan',
    nameKey: 'access.plan.name',
    subKey: 'access.plan.sub',
    subKeyCodex: 'access.plan.sub.codex',
    legacy: ['read', 'read-only'],
    claudeMode: 'plan',
    codexSandbox: 'read-only',
    providerRead: true,
    providerWrite: false,
    secretsClosed: true,
    isSafest: true,
    isDefault: false,
  },
  {
    id: 'folder',
    nameKey: 'access.folder.name',
    subKey: 'access.folder.sub',
    subKeyCodex: 'access.folder.sub.codex',
    legacy: ['mid', 'workspace-write'],
    claudeMode: 'mid',
    codexSandbox: 'workspace-write',
    providerRead: true,
    providerWrite: true,
    secretsClosed: true,
    isSafest: false,
    isDefault: true,
  },
  {
    id: 'full',
    nameKey: 'access.full.name',
    subKey: 'access.full.sub',
    subKeyCodex: 'access.full.sub.codex',
    legacy: ['danger-full-access'],
    claudeMode: 'full',
    codexSandbox: 'danger-full-access',
    providerRead: true,
    providerWrite: true,
    secretsClosed: true,
    isSafest: false,
    isDefault: false,
  },
];

const SAFEST = LEVELS[0] as AccessLevel;

/** The level that a stored word means today; a word nobody knows gives the narrowest one. */
export const migrateLevel = (value: unknown): LevelId => (levelOf(value) ?? SAFEST).id;

export const claudeModeFor = (id: LevelId): AccessLevel['claudeMode'] => (levelOf(id) ?? SAFEST).claudeMode;

export const codexSandboxFor = (id: LevelId): CodexSandbox => (levelOf(id) ?? SAFEST).codexSandbox;

export function providerAccessFor(id: LevelId): { read: boolean; write: boolean } {
  const level = levelOf(id) ?? SAFEST;
  return { read: level.providerRead, write: level.providerWrite };
}

function levelOf(value: unknown): AccessLevel | undefined {
  return (
    LEVELS.find((level) => level.id === value) ??
    LEVELS.find((level) => typeof value === 'string' && level.legacy.includes(value))
  );
}
