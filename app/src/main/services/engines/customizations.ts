/*
 * Lists, adds and removes the agents and skills a person makes for each engine, and serves this
 * over the engines bridge. An item is a Markdown file below the engine's home or the data folder,
 * so the folders on disk are the only record and each listing reads them afresh. Requests are
 * checked first and then turned into paths, and failures while saving or removing come back as a
 * refusal with a translated message. Other exports tell the engines what is there when they start
 * and renew the skills that came from the catalog.
 */
import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import {
  type CustomDone,
  type CustomItem,
  type CustomKind,
  type CustomList,
  type CustomRequest,
  enginesBridge,
} from '../../../shared/channels/engines.ts';
import { messageOf } from '../../../shared/errors.ts';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { namesIn } from '../../core/look-up.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { type Registry, serve, withArguments } from '../../core/serve.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';
import { itemText, readDescription, SAFE_CUSTOM_NAME } from './custom-files.ts';
import { claudeConfigDir, codexHomeDir, takeAway } from './engine-homes.ts';
import * as catalog from './skills-catalog.ts';

export { codexHomeDir } from './engine-homes.ts';

const OWN_KINDS: readonly CustomKind[] = ['agent', 'skill'];
const SKILLS_ONLY: readonly CustomKind[] = ['skill'];
/**
 * Decides which engines are known at all: an engine without an entry takes no kind, and
 * renewReadySkills walks these keys.
 */
const ENGINE_KINDS: ReadonlyMap<string, readonly CustomKind[]> = new Map([
  ['claude', OWN_KINDS],
  ['codex', OWN_KINDS],
  ['gpt', SKILLS_ONLY],
  ['deepseek', SKILLS_ONLY],
  ['gemini', SKILLS_ONLY],
  ['perplexity', SKILLS_ONLY],
  ['grok', SKILLS_ONLY],
  ['ollama', SKILLS_ONLY],
]);

const DESC_MAX = 200;
const TEXT_MAX = 20_000;
/** Codex knows no agents: one of the person's is a skill with this mark, which only the list reads. */
const AGENT_MARKER = '.varnolt-agent';
/**
 * Written only where no manifest exists, so a change here doesn't reach a home that already has
 * one.
 */
const PLUGIN_MANIFEST = {
  name: 'my',
  description: 'Свои агенты и скиллы пользователя VARNOLT',
  version: '1.0.0',
};

export function register<Event>(registry: Registry<Event>): void {
  serve(registry, enginesBridge, {
    customList: withArguments(listItems),
    customAdd: withArguments(addItem),
    customRemove: withArguments(removeItem),
  });
}

export function listItems(engine: string): CustomList {
  if (!ENGINE_KINDS.has(engine)) return refuse('main.custom.unknownEngine');
  // The sort is stable, so names stay in order within each kind: skill a, agent b, skill c come
  // out as b, a, c.
  return { ok: true, items: [...claudeAgents(engine), ...skills(engine)].sort(agentsFirst) };
}

/**
 * A null item leaves every field undefined, and the kind check then refuses it. An add under an
 * existing name writes over that item's text.
 */
export function addItem(engine: string, item: CustomRequest | null | undefined): CustomDone {
  const { kind, name, description, text, catalog: ready } = item ?? {};
  if (!takes(engine, kind)) return refuse('main.custom.kindUnsupported');
  // With a catalog id the name, description and text of the request are ignored.
  if (ready !== undefined) return connectSkill(engine, kind, ready);
  const itemName = textOf(name).trim();
  if (!SAFE_CUSTOM_NAME.test(itemName)) return refuse('main.custom.badName');
  // Folds line breaks and runs of blanks, so "a\n  b" becomes "a b". The limit counts what is
  // left: 200 characters pass, 201 are refused.
  const line = textOf(description).replace(/\s+/g, ' ').trim();
  if (!line || line.length > DESC_MAX) return refuse('main.custom.needDescription', { max: DESC_MAX });
  const instructions = textOf(text).trim();
  if (!instructions || instructions.length > TEXT_MAX)
    return refuse('main.custom.needText', { max: TEXT_MAX });
  return saving(engine, () => {
    const file = itemFile(engine, kind, itemName);
    // Has to run before mkdirSync, which would follow a link and make folders at its target.
    refuseLink(dirname(file));
    mkdirSync(dirname(file), { recursive: true });
    writeFileAtomic(file, itemText(itemName, line, instructions));
    if (engine === 'claude' && kind === 'agent') return;
    // The folder now holds the person's own text. While the catalog still claimed the name,
    // renewReadySkills would renew it at a start.
    catalog.disown(skillsDir(engine), itemName);
    // For Codex an agent and a skill of one name share a folder. Saving an agent again as a skill
    // must therefore drop the marker, or the list would still call it an agent.
    const marker = join(dirname(file), AGENT_MARKER);
    if (kind === 'agent') writeFileAtomic(marker, '');
    else rmSync(marker, { force: true });
  });
}

/** At the start, before an engine reads its skills. */
export function renewReadySkills(): void {
  for (const engine of ENGINE_KINDS.keys()) {
    const dir = skillsDir(engine);
    for (const name of skillNames(engine).filter((name) => catalog.isCatalog(dir, name)))
      attempt('[skills] a ready skill stays as it was', () => {
        // Inside the attempt of this one skill, so the check is made anew for each.
        refuseLink(dir);
        if (catalog.allowed(engine, name)) catalog.renew(dir, name);
      });
  }
}

export function removeItem(engine: string, kind: unknown, name: unknown): CustomDone {
  if (!takes(engine, kind)) return refuse('main.custom.kindUnsupported');
  // The name becomes part of a path, so it must fit the pattern exactly; unlike in addItem it
  // isn't trimmed first.
  if (typeof name !== 'string' || !SAFE_CUSTOM_NAME.test(name)) return refuse('main.custom.badNameRemove');
  try {
    const file = itemFile(engine, kind, name);
    refuseLink(skillsDir(engine));
    // A skill is a whole folder and is moved aside, a Claude agent is a single file. Either way a
    // missing item counts as removed.
    if (file.endsWith('SKILL.md')) takeAway(dirname(file));
    else rmSync(file, { force: true });
    return { ok: true };
  } catch (error) {
    return refuse('main.custom.removeFailed', { err: messageOf(error) });
  }
}

/** What a start of the Claude program passes on; null when there is nothing to pass. */
export function claudePluginInfo(): { dir: string; agents: number; skills: number } | null {
  const agents = claudeAgentNames().length;
  const skills = skillNames('claude').length;
  return agents + skills > 0 ? { dir: pluginDir(), agents, skills } : null;
}

/** Changes whenever Codex, which reads its skills only at its start, would read others. */
export function codexSkillsFp(): string {
  // Names come sorted, so the same files give the same text. Only SKILL.md is measured: a changed
  // marker alone makes no difference. No skills and a file that vanishes before statSync both give
  // ''.
  try {
    const files = skillNames('codex').map((name) => {
      const { size, mtimeMs } = statSync(itemFile('codex', 'skill', name));
      return `${name}:${size}:${mtimeMs}`;
    });
    return files.length > 0 ? JSON.stringify(files) : '';
  } catch {
    return '';
  }
}

/**
 * The engine is joined into the path as it is, so it must be checked against ENGINE_KINDS
 * beforehand.
 */
export function skillsDir(engine: string): string {
  if (engine === 'claude') return join(pluginDir(), 'skills');
  if (engine === 'codex') return join(codexHomeDir(), 'skills');
  return join(userDataDir(), 'provider-skills', engine);
}

const pluginDir = () => join(claudeConfigDir(), 'user-plugin');

/**
 * A Codex agent falls through to the skill path: agent "x" lies in skills/x/SKILL.md.
 */
const itemFile = (engine: string, kind: CustomKind, name: string) =>
  engine === 'claude' && kind === 'agent'
    ? join(pluginDir(), 'agents', `${name}.md`)
    : join(skillsDir(engine), name, 'SKILL.md');

const takes = (engine: string, kind: unknown): kind is CustomKind =>
  ENGINE_KINDS.get(engine)?.some((known) => known === kind) ?? false;

/**
 * A folder without a SKILL.md doesn't count as a skill.
 */
const skillNames = (engine: string) =>
  namesIn(skillsDir(engine))
    .filter((name) => SAFE_CUSTOM_NAME.test(name) && existsSync(itemFile(engine, 'skill', name)))
    .sort();

const claudeAgentNames = () =>
  namesIn(join(pluginDir(), 'agents'))
    .sort()
    .filter((file) => file.endsWith('.md'))
    .map((file) => file.slice(0, -3))
    .filter((name) => SAFE_CUSTOM_NAME.test(name));

function claudeAgents(engine: string): CustomItem[] {
  if (engine !== 'claude') return [];
  return claudeAgentNames().map((name) => ({
    kind: 'agent',
    name,
    description: readDescription(itemFile(engine, 'agent', name)),
  }));
}

function skills(engine: string): CustomItem[] {
  const dir = skillsDir(engine);
  return skillNames(engine).map((name) => ({
    kind: engine === 'codex' && existsSync(join(dir, name, AGENT_MARKER)) ? 'agent' : 'skill',
    name,
    description: readDescription(join(dir, name, 'SKILL.md')),
    ...(catalog.isCatalog(dir, name) ? { catalog: true as const } : {}),
  }));
}

/**
 * For an agent a and a skill b this gives 0 - 1 = -1, so the agent goes first; equal kinds give 0.
 */
const agentsFirst = (a: CustomItem, b: CustomItem) => Number(b.kind === 'agent') - Number(a.kind === 'agent');

/**
 * The id arrives unchecked, and catalog.allowed has to accept it before it is joined into a path.
 */
function connectSkill(engine: string, kind: CustomKind, id: unknown): CustomDone {
  if (kind !== 'skill' || !catalog.allowed(engine, id)) return refuse('main.custom.badName');
  const dir = skillsDir(engine);
  // The person's own skill of that name is not ours to replace.
  if (existsSync(join(dir, id, 'SKILL.md')) && !catalog.isCatalog(dir, id))
    return refuse('main.custom.badName');
  return saving(engine, () => {
    refuseLink(dir);
    catalog.install(dir, id);
  });
}

/**
 * The manifest comes before the item, and an error in either step becomes a refusal instead of
 * reaching the caller.
 */
function saving(engine: string, work: () => void): CustomDone {
  try {
    if (engine === 'claude') ensurePluginManifest();
    work();
    return { ok: true };
  } catch (error) {
    return refuse('main.custom.saveFailed', { err: whyNotSaved(error) });
  }
}

/** An agent can put a link into its home: what the person adds or removes there would be another folder's. */
function refuseLink(folder: string): void {
  const data = userDataDir();
  // Compares where the folder really lies with where it should lie below the resolved data folder,
  // so a data folder that is itself a link still passes. If skills in the Codex home links to
  // /work, the real path is /work, the expected one ends in codex-home-codex/skills, and it
  // throws.
  const real = resolveSafe(folder);
  if (pathResolved(real) && real !== join(resolveSafe(data), relative(data, folder)))
    throw new Error(t('main.files.destOutside'));
}

function ensurePluginManifest(): void {
  const file = join(pluginDir(), '.claude-plugin/plugin.json');
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileAtomic(file, JSON.stringify(PLUGIN_MANIFEST, null, 2));
}

function refuse(key: string, params?: Record<string, unknown>): { ok: false; error: string } {
  return { ok: false, error: t(key, params) };
}
