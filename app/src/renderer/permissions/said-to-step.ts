// The yes or no to a change or a command, said in place of its buttons.
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { permClassOf, permWhatText } from '../../shared/perm-phrase.ts';
import { changesIn, deedsIn, readDeeds, removes } from '../../shared/plan-words.ts';
import { isKind } from '../../shared/said-words.ts';
import {
  beginsWithNo,
  holds,
  isKnown,
  mayBeYes,
  partWith,
  saysNo,
  saysOnly,
} from '../../shared/says-only.ts';
import { holdsNumber } from '../../shared/voice/spelt-out.ts';
import type { Decision } from './card-parts.ts';
import { liveTurnOf } from './question-anchors.ts';
import { noteSaid, wasTold } from './unclear-words.ts';

/** What a card's step may be called. */
function deedsOf(card: PermissionCard): string[] {
  const { kind, creates, deletes, movedFrom } = card;
  // "Запускай" is a yes of its own.
  if (kind !== 'edit' || deletes) return deedsIn(permWhatText(card)).filter((deed) => !isKind(deed, 'run'));
  if (creates === 'order') return ['нарисовать', 'озвучить', 'написать', 'draw', 'voice'];
  return movedFrom
    ? ['перенести']
    : ['добавить', 'внести', 'изменить', 'исправить', 'обновить', 'написать', 'update'];
}

/** "The field was not the farm's but the village's" is about the text on the card. */
const CORRECTION = /(?<!\p{L})(?:не|not|ոչ թե)\s[^.!?]+[,\s](?:а|but|այլ)\s/iu;

/** It runs nothing, costs nothing, and can be taken back. */
const isPlainChange = ({ kind, creates, isProtected }: PermissionCard): boolean =>
  kind === 'edit' && creates !== 'order' && !isProtected;

type Meant = Decision | 'unclear' | undefined;

/**
 * A mere "Yes" may be meant for something that the agent has written, so it lets no command run, places no order and
 * changes no protected place. As a message it would take back the plan, and so would a yes in words that aren't known:
 * both are unclear.
 */
function meantBy(card: PermissionCard, text: string, isNext: boolean): Meant {
  const { kind, creates, movedFrom } = card;
  if (kind === 'question') return undefined;
  const isChange = isPlainChange(card);
  // "Убирай" agrees to the change that answers "Убери второй абзац", and to none that makes or moves a file.
  const request =
    liveTurnOf(card.instanceId)?.chat?.messages.findLast(({ role }) => role === 'user')?.text ?? '';
  const asked = changesIn(isChange ? request : '').filter(
    (deed) => !(creates || movedFrom) || !removes(deed),
  );
  const said = readDeeds(text, [...deedsOf(card), ...asked]);
  if (holds(said, 'such') && holds(said, 'allow') && saysOnly(said, 'yes', 'allow', 'such'))
    return permClassOf(card) ? { allow: true, allSuch: true } : 'unclear';
  const runs = kind === 'command' || kind === 'subagent';
  const named = creates === 'order' ? 'order' : runs ? 'run' : 'allow';
  const isAllowed = isChange
    ? saysOnly(said, 'yes', 'good', 'go', 'allow')
    : holds(said, 'allow', named) && saysOnly(said, 'yes', 'good', 'go', 'allow', named);
  const isSame = isChange && isNext && saysOnly(text, 'yes', 'allow', 'too');
  if (isAllowed || isSame) return { allow: true };
  if (saysNo(said) || beginsWithNo(said))
    return { allow: false, ...(!saysOnly(text, 'no') && { message: text }) };
  if (kind === 'edit' && CORRECTION.test(said)) return { allow: false, message: text };
  return mayBeYes(said) ? 'unclear' : undefined;
}

/** "И это тоже разрешаю." */
const isAllow = (part: string): boolean =>
  holds(part, 'allow') && saysOnly(part.replace(/^\s*(?:и|and|և)\s/iu, ''), 'yes', 'allow', 'too');

/** Whether a part of the words allows the step, and the others are known. */
function allowsAmongOthers(card: PermissionCard, text: string): boolean {
  const yes = partWith(text, isAllow);
  if (!yes || holdsNumber(text)) return false;
  return isKnown(readDeeds(text.replace(yes, '.'), deedsOf(card)));
}

/** What words mean to the card of a step, which may come right after another that was allowed. */
export function saidToStep(card: PermissionCard, element: HTMLElement, text: string, isNext: boolean): Meant {
  const meant = meantBy(card, text, isNext);
  const mayAllow = wasTold(element) || isPlainChange(card);
  if (meant !== 'unclear' || !mayAllow || !allowsAmongOthers(card, text)) return meant;
  noteSaid(element, text);
  return { allow: true };
}
