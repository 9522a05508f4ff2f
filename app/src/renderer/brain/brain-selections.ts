/*
 * Keeps the person's choices about the brain as stored text: lists of ids, texts per agent and
 * flags. Getters read the store at each call, so this module holds no copy that could go stale.
 * Changes to the lists of core items, profiles and skills go through listId, which also runs the
 * followers registered with onBrainChange; texts and flags are written without telling them. For a
 * request, buildBrainState gathers one agent's choices into a single record.
 */
import type { BrainState } from '../../shared/brain-state.ts';
import { readStored, writeStored } from '../base/stored.ts';

const CORE_DISABLED = 'core:disabled';
const PROFILES_ENABLED = 'profiles:enabled';
const SKILLS_DISABLED = 'skills:disabled';
const SHOW_TOKEN_COST_DEFAULT = false;

const readText = (key: string) => readStored(key) ?? '';

/**
 * Missing, damaged or non-array text ends as an empty list, and entries that aren't strings are
 * dropped.
 */
function readIds(key: string): string[] {
  try {
    const ids: unknown = JSON.parse(readText(key));
    return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
  } catch {
    return [];
  }
}

/**
 * The Set drops duplicates and keeps the first place of each id.
 */
const writeIds = (key: string, ids: Iterable<string>) => writeStored(key, JSON.stringify([...new Set(ids)]));

/**
 * The id is taken out before it may be added, so a repeat moves it to the end instead of doubling
 * it. Followers run after the write, so a redraw reads the new list.
 */
function listId(key: string, id: string, listed: boolean): void {
  const others = readIds(key).filter((other) => other !== id);
  writeIds(key, listed ? [...others, id] : others);
  refreshAllBrainWeights();
}

export const getRule = (agent: string): string => readText(`rules:${agent}`);
export const getPersonal = (agent: string): string => readText(`personal:${agent}`);
const getCoreDisabled = (): string[] => readIds(CORE_DISABLED);
export const getEnabledProfiles = (): string[] => readIds(PROFILES_ENABLED);
export const getDisabledSkills = (): string[] => readIds(SKILLS_DISABLED);

/** An override of the agent's base rules. A copy of the default is none: it would outlive the next brain. */
export function setRule(agent: string, text: string | null | undefined, defaultText?: string): void {
  // Trimming only tests for a blank: ' own ' is stored with its spaces.
  writeStored(`rules:${agent}`, text?.trim() && text !== defaultText ? text : null);
}

export const setPersonal = (agent: string, text?: string | null): void =>
  writeStored(`personal:${agent}`, text?.trim() ? text : null);

/**
 * The list holds what is off, hence the inversion; the profiles' list holds what is on.
 */
export const setCoreItem = (id: string, on: boolean): void => listId(CORE_DISABLED, id, !on);
export const setProfileEnabled = (id: string, on: boolean): void => listId(PROFILES_ENABLED, id, on);
/** `on`: the skill works; only exceptions are stored. */
export const setSkillDisabled = (id: string, on: boolean): void => listId(SKILLS_DISABLED, id, !on);
export const setAutoConnect = (on: boolean): void => writeStored('brain:autoConnect', on ? '1' : null);
export const setSpecHints = (on: boolean): void => writeStored('brain:specHints', on ? '1' : null);

export const isAutoConnectOn = (): boolean => readStored('brain:autoConnect') === '1';
export const isSpecHintsOn = (): boolean => readStored('brain:specHints') === '1';

export const setShowTokenCost = (on: boolean): void => writeStored('brain:showTokenCost', on ? '1' : '0');
export function isShowTokenCostOn(): boolean {
  // Null means that nothing was chosen, and only then does the default count.
  const stored = readStored('brain:showTokenCost');
  return stored === null ? SHOW_TOKEN_COST_DEFAULT : stored === '1';
}

interface CoreItem {
  readonly id: string;
  readonly legacyIds?: readonly string[];
  readonly type?: string;
}

/** Protected rules can't be switched off. */
export const isCoreOn = ({ id, type }: CoreItem): boolean =>
  type !== 'preference' || !getCoreDisabled().includes(id);

/** Gives renamed rules their present ids. One that the catalogue doesn't know keeps the person's choice. */
export function migrateCoreDisabledIds(coreItems: readonly CoreItem[]): string[] {
  // Leads every known id, old or present, to the present one. Where two items claim the same id,
  // the later wins.
  const present = new Map<string, string>();
  for (const { id, legacyIds } of coreItems) {
    if (typeof id === 'string') for (const known of [id, ...(legacyIds ?? [])]) present.set(known, id);
  }
  // Two old names of one rule may both be listed; writeIds merges them once they are mapped.
  writeIds(
    CORE_DISABLED,
    getCoreDisabled().map((id) => present.get(id) ?? id),
  );
  writeStored('brain:state:migrated:v3', '1');
  return getCoreDisabled();
}

/** The selections for one request. `extraProfiles` are connected for it alone and never stored. */
export function buildBrainState(agent: string, extraProfiles: readonly string[] = []): BrainState {
  // Without a text the agent gets no entry at all, not a blank one.
  const own = (text: string) => (text ? { [agent]: text } : {});
  return {
    coreDisabled: getCoreDisabled(),
    enabledProfiles: [...new Set([...getEnabledProfiles(), ...extraProfiles])],
    disabledSkills: getDisabledSkills(),
    personal: own(getPersonal(agent)),
    baseRules: own(getRule(agent)),
  };
}

/**
 * A follower stays for the life of the module; the same function given twice runs once.
 */
const followers = new Set<() => void>();

/** For what shows the weight of the rules. */
export function onBrainChange(redraw: () => void): void {
  followers.add(redraw);
}

export function refreshAllBrainWeights(): void {
  for (const redraw of followers) redraw();
}
