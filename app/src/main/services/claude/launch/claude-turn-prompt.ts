/*
 * Builds what a turn sends to the agent, together with the level, web right and question policy
 * that its run goes by. A bare prompt passes through untouched; otherwise the earlier conversation
 * and attached files come first, then a workspace block with rules and folders, then the person's
 * words, and pictures are added to that text. A picture that cannot be sent refuses the whole turn
 * by throwing, so a caller gets either a complete prompt or none.
 */
import rules from '../../../../../data/claude-prompt-rules.json' with { type: 'json' };
import type { LevelId } from '../../../../shared/channels/access.ts';
import { fileBlocks } from '../../../../shared/compose-core.ts';
import { attachmentRefusal } from '../../../../shared/outbox-reasons.ts';
import { t } from '../../../core/i18n.ts';
import { migrateLevel } from '../../access/access-levels.ts';
import { type DesignDefault, designHint, noProjectRule, planningRule } from '../../access/conduct.ts';
import { answerChat } from '../../engines/answer-evidence.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { carryInto } from '../../evidence/steps/answer-advice.ts';
import { folderWithRules } from '../../files/index.ts';
import { buildHistoryBlock } from '../../outbox/turn-text/history-carry.ts';
import { ownProgramRule, taskRoadRule } from '../../tasks/tools/tool-catalog.ts';
import { LaunchRefused, type TurnPrompt } from '../claude-core.ts';
import type { ClaudeTurnPayload } from '../claude-types.ts';
import { turnHint } from '../stream/plan-items.ts';
import { relayImageBlocks } from './claude-images.ts';
import { contentOf, type UserContent } from './claude-user-frame.ts';

interface PromptDeps {
  getPolicy(agent: 'claude'): string;
  getEnabledRoots(): readonly string[];
  /** The chat's own copies of attached pictures lie there. */
  isChatAttachment(path: string): boolean;
  readonly design?: DesignDefault;
}

/** The turn's text around the person's words, and the rights that the whole run lives by. */
export function buildClaudeTurnPrompt(
  deps: PromptDeps,
  payload: ClaudeTurnPayload,
  resumed: boolean,
  missed = 0,
): TurnPrompt {
  const { opts, prompt } = payload;
  const level = migrateLevel(opts.mode);
  // A new session passes undefined for the missed count, which is not the same as 0: undefined
  // brings the whole history, 0 brings none of it.
  return {
    content: payload.bare ? prompt : wrapped(deps, payload, level, resumed ? missed : undefined),
    level,
    web: opts.web !== false,
    policy: { perm: deps.getPolicy('claude') },
  };
}

function wrapped(
  deps: PromptDeps,
  payload: ClaudeTurnPayload,
  level: LevelId,
  missed: number | undefined,
): UserContent {
  const { attachments = [], history = [] } = payload.opts;
  // For a resumed session the last `missed` messages are taken: of 10 with 2 missed, the slice
  // starts at 8. With 0 missed it starts at 10 and is empty.
  const untold = missed === undefined ? history : history.slice(history.length - missed);
  const given = [buildHistoryBlock(untold), ...fileBlocks(attachments)];
  const texts = [given.filter(Boolean).join('\n\n'), words(deps, payload, level)];
  // The text is measured in UTF-8 bytes, not characters, and has to be complete by then, because
  // the pictures are prepared with its size in view.
  return contentOf(texts, imagesOf(deps, payload, Buffer.byteLength(texts.join(''))));
}

/** The person's words, after what the agent must know of the place. */
function words(deps: PromptDeps, { prompt, opts }: ClaudeTurnPayload, level: LevelId): string {
  const roots = deps.getEnabledRoots();
  const folders =
    roots.length > 0 ? `Enabled folders:\n${roots.map(folderWithRules).join('\n')}` : noProjectRule();
  // Rules about running programs and tasks make sense with a folder to work in, so a working level
  // without an enabled folder does not get them.
  const hands = level !== 'plan' && roots.length > 0;
  // Parts that do not apply are false or empty and drop out before joining, so they leave no blank
  // gaps.
  const context = [
    rules[level],
    level === 'plan' && planningRule(),
    hands && ownProgramRule(level === 'full'),
    hands && taskRoadRule(deps.getPolicy('claude') !== 'ask'),
    folders,
    opts.project?.note,
    turnHint(),
    designHint(prompt, deps.design),
  ]
    .filter(Boolean)
    .join('\n\n');
  return `<workspace>\n${context}\n</workspace>\n\n${withTakenBack(opts.chatId, carryInto(answerChat('claude', opts.chatId).chat, prompt))}`;
}

function imagesOf(deps: PromptDeps, { opts }: ClaudeTurnPayload, textBytes: number) {
  const pictures = (opts.attachments ?? []).filter((file) => file.kind === 'image');
  if (pictures.length === 0) return [];
  const paths = pictures.map(({ path }) => path);
  const images = relayImageBlocks(paths, textBytes, deps.isChatAttachment);
  // One failing picture yields an error with its path instead of blocks; the path leads back to
  // the name that the person knows.
  if (!('error' in images)) return images.blocks;
  const name = pictures.find(({ path }) => path === images.path)?.name ?? '';
  throw new LaunchRefused(attachmentRefusal(name), t(`main.claude.image.${images.error}`, { name }));
}
