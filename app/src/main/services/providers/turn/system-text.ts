/*
 * Builds the system text of a turn from parts that may or may not apply. A part that doesn't apply
 * is falsy and is filtered out before joining, so it leaves no gap. The rules of conduct become
 * one paragraph, joined by spaces, while the larger blocks are parted by blank lines. The file
 * mode chooses most rules, and the date, the folders and the memory are looked up anew at each
 * call.
 */
import { textOf } from '../../../../shared/values.ts';
import { uiLang } from '../../../core/i18n.ts';
import {
  autonomyRule,
  checkRule,
  deliveryRules,
  designHint,
  noProjectRule,
  planningRule,
  readAnywhereRule,
} from '../../access/conduct.ts';
import { editsAllowed } from '../../access/perm-policy.ts';
import { enabledRoots } from '../../files/index.ts';
import { taskRoadRule } from '../../tasks/tools/tool-catalog.ts';
import { type FileMode, PERSONA_FS } from '../contract.ts';
import type { ProviderPorts, SealedAsk } from '../provider-ports.ts';
import { buildFsTree } from '../tools/fs-tree.ts';
import type { ProviderTurn } from './provider-turn.ts';

/** The agent programs tell it their models themselves. A model by key would write the date of a past year. */
function todayRule(): string {
  // Without `as const` these words would widen to plain strings, which the date options don't
  // accept.
  const day = { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' } as const;
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return `Today is ${new Date().toLocaleDateString('en-US', day)} (time zone ${timeZone}).`;
}

/** The mandatory rules come first. What is known of the person comes last: it adds to them and replaces nothing. */
export function buildSystem(
  { memory, checkOn, design }: ProviderPorts,
  {
    agent,
    cfg,
    prompt,
    project,
    readAnywhere,
  }: Pick<ProviderTurn, 'agent' | 'cfg' | 'prompt' | 'project' | 'readAnywhere'>,
  { skills, brainState, writeFs }: SealedAsk['opts'],
  mode: FileMode,
): string {
  // Reading alone doesn't make a plan: with `cfg.write` false, or `writeFs` false, the read mode
  // gets its persona without the planning rule.
  const onlyPlans = mode === 'read' && cfg.write && writeFs !== false;
  const conduct = [
    cfg.persona,
    deliveryRules(uiLang(), mode === 'write'),
    !onlyPlans && editsAllowed(agent) && autonomyRule(),
    mode === 'write' && checkOn?.() && checkRule(),
    mode === 'none' && enabledRoots().length === 0 ? noProjectRule() : PERSONA_FS[mode],
    onlyPlans && planningRule(),
    mode !== 'none' && project.note,
    (mode === 'read' || mode === 'write') && readAnywhere && readAnywhereRule(),
    mode === 'write' && taskRoadRule(editsAllowed(agent)),
    designHint(prompt, design),
    todayRule(),
  ];
  // In the other modes `&&` stops before the folders are walked.
  const tree = mode === 'fallback' && buildFsTree();
  const remembered = memory?.();
  // A missing rule becomes an empty text here, and the filter below drops it.
  const rule = textOf(brainState?.personal?.[agent]).trim();
  const person = [
    // The mandatory rules may hold it already.
    !skills.includes(rule) && rule,
    remembered?.seed && `## Что ты уже знаешь о нём\n${remembered.seed}`,
  ].filter(Boolean);
  return [
    skills && `Your mandatory rules:\n${skills}`,
    conduct.filter(Boolean).join(' '),
    tree && `# Files of the enabled folders (paths only)\n${tree}`,
    person.length > 0 && ['# О пользователе (учитывай это в каждом ответе)', ...person].join('\n'),
    remembered?.instruction,
  ]
    .filter(Boolean)
    .join('\n\n');
}
