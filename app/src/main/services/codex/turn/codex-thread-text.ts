import text from '../../../../../data/codex-prompt-rules.json' with { type: 'json' };
import type { LevelId } from '../../../../shared/channels/access.ts';
import { fileBlocks } from '../../../../shared/compose-core.ts';
import { uiLang } from '../../../core/i18n.ts';
import {
  agentConduct,
  autonomyRule,
  type DesignDefault,
  deliveryRules,
  designHint,
  noProjectRule,
  planningRule,
  readAnywhereRule,
} from '../../access/conduct.ts';
import { editsAllowed } from '../../access/perm-policy.ts';
import { folderWithRules } from '../../files/index.ts';
import { buildHistoryBlock } from '../../outbox/turn-text/history-carry.ts';
import { ownProgramRule, taskRoadRule } from '../../tasks/tools/tool-catalog.ts';
import type { CodexAskOpts } from './codex-ask-types.ts';
import type { CodexRole } from './codex-turn.ts';

interface ThreadPlace {
  readonly role: CodexRole;
  readonly level: LevelId;
  readonly readAnywhere: boolean;
  readonly workingFolder: string;
  readonly enabledRoots: readonly string[];
  readonly projectNote: string;
  /** The layer that stands first in every agent's prompt. */
  readonly core: string;
  /** Which tool server the person means by which name. */
  readonly connections?: string | undefined;
}

/** The rules a thread works under. Equal rules give equal text: only a change is sent again. */
export function threadRulesText(place: ThreadPlace): string {
  const { role, level, readAnywhere, core } = place;
  const isAgent = role === 'codex';
  const hands = isAgent && level !== 'plan' && place.enabledRoots.length > 0;
  return [
    core,
    text.roles[role],
    isAgent && agentConduct(uiLang()),
    isAgent && text.levels[level],
    isAgent && level === 'plan' && planningRule(),
    hands && ownProgramRule(true),
    hands && taskRoadRule(editsAllowed('codex')),
    // A thread keeps the tools of its first turn: none without a project, and older ones have only those of its mode.
    hands && text.longNames,
    isAgent && level !== 'plan' && editsAllowed('codex') && autonomyRule(),
    readAnywhere && readAnywhereRule(),
    foldersText(place),
    place.projectNote,
    place.connections,
  ]
    .filter(Boolean)
    .join('\n\n');
}

function foldersText({ enabledRoots, workingFolder, readAnywhere }: ThreadPlace): string {
  const { open, anywhere, closed, none } = text.folders;
  if (enabledRoots.length === 0) return `${noProjectRule()} ${none}`;
  const places = `Рабочая папка: ${workingFolder}. Включённые проекты (доступны только они): ${enabledRoots.map(folderWithRules).join(', ')}`;
  return `${open} ${readAnywhere ? anywhere : closed} ${places}`;
}

/** The turn's own text: what the thread doesn't know yet, the attached texts, the person's words. */
export function turnText(
  role: CodexRole,
  prompt: string,
  { attachments = [], history = [] }: CodexAskOpts,
  given: { readonly isNewThread: boolean; readonly lacking?: number; readonly rules: string },
  design: DesignDefault | undefined,
): string {
  return [
    given.rules,
    role === 'gpt' && deliveryRules(uiLang(), false),
    designHint(prompt, design),
    buildHistoryBlock(given.isNewThread ? history : history.slice(history.length - (given.lacking ?? 0))),
    ...fileBlocks(attachments),
    prompt,
  ]
    .filter(Boolean)
    .join('\n\n');
}
