// A model by key has no skills of its own: one tool lists the person's, and a call hands over the instructions.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { listItems, skillsDir } from '../engines/customizations.ts';
import { toolLabel } from '../engines/tool-labels.ts';
import type { ToolResult, TurnHands } from '../providers/tools/tool-types.ts';

const TOOL = 'varnolt_skill';
const FILES_MAX = 80;
const SKILL_LINE_MAX = 300;
const DESCRIPTION_MAX = 4_000;
const INTRO =
  'Load a skill: ready instructions for a kind of task. Before doing a task that matches a skill below, call this tool with its name and follow the instructions it returns.';

/**
 * Goes depth first and passes the same `found` down, so the limit holds for the whole tree and not
 * for each folder. Names sort by character code, which puts `SKILL.md` before `forms`. A linked
 * folder is listed as an entry and not entered, so links cannot make a loop.
 */
function listFiles(root: string, folder = '', found: string[] = []): string[] {
  const entries = readdirSync(join(root, folder), { withFileTypes: true });
  for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
    if (entry.name.startsWith('.') || found.length >= FILES_MAX) continue;
    if (entry.isDirectory()) listFiles(root, join(folder, entry.name), found);
    else found.push(join(folder, entry.name));
  }
  return found;
}

function loadSkill(folder: string): ToolResult {
  try {
    const body = readFileSync(join(folder, 'SKILL.md'), 'utf8');
    return { ok: true, text: `Skill folder: ${folder}\nFiles:\n${listFiles(folder).join('\n')}\n\n${body}` };
  } catch (error) {
    return { ok: false, text: `Skill unavailable: ${messageOf(error)}` };
  }
}

/** Null for a provider without skills. */
export function skillTools(providerId: string): TurnHands | null {
  const agent = providerAgent(providerId);
  // A list that could not be read ends like an empty one: `skills` is empty, and the model is
  // offered no tool.
  const listed = orElse(() => listItems(agent), undefined);
  const skills = listed?.ok ? listed.items.filter(({ kind }) => kind === 'skill') : [];
  if (skills.length === 0) return null;
  const names = skills.map(({ name }) => name);
  const cut = (text: string, limit: number) => sliceUnicodeChunk(text, 0, limit).content;
  const lines = skills.map(({ name, description }) => `- ${name}: ${cut(description, SKILL_LINE_MAX)}`);
  // Each skill's text is cut first, so one long description cannot crowd out the rest. The second
  // cut can still drop the last lines, but their names stay in `enum` and can be called.
  const description = cut([INTRO, ...lines].join('\n'), DESCRIPTION_MAX);
  const parameters = {
    type: 'object',
    properties: { name: { type: 'string', enum: names } },
    required: ['name'],
  };
  return {
    specs: [{ type: 'function', function: { name: TOOL, description, parameters } }],
    handles: (name) => name === TOOL,
    label: (_name, input) => toolLabel('Skill', { skill: input.name }),
    run(_name, input) {
      const name = textOf(input.name);
      // The `enum` does not bind the model, so the name is compared with the list before it
      // becomes part of a path: `../x` ends as unknown.
      if (names.includes(name)) return loadSkill(join(skillsDir(agent), name));
      return { ok: false, text: `Unknown skill: ${name}. Available: ${names.join(', ')}` };
    },
  };
}
