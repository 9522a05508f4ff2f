// Whether the words of a message choose an option of a card, or agree to its step.
import type { PermissionCard } from './channels/permissions.ts';
import { permSubject } from './perm-phrase.ts';
import { readPlan, type ShownPlan } from './plan-words.ts';
import { ANSWERS, type Answer } from './said-words.ts';
import { saysOnly } from './says-only.ts';

/** The words with which the person may agree to a plan are its own, and those of their request. */
export function planOn(card: PermissionCard): ShownPlan {
  const { parts = [] } = card;
  const request = parts.findLast(({ look, isInner }) => look === 'words' && !isInner)?.values?.[0] ?? '';
  return { plan: permSubject(card), request };
}

/** What the card is about: "Принимаю отмеченное", "Спасибо за работу". */
const RESULT =
  /(?<!\p{L})(?:за |for )?(?:все |the |your )?(?:отмеченное|работ[ау]|результат|marked|work|result|նշվածը|արդյունքը)(?!\p{L})/giu;

function readAnswer(words: string, said: Answer, card: PermissionCard): string {
  if (said === 'result') return words.replace(RESULT, '');
  return said === 'plan' ? readPlan(words, planOn(card)) : words;
}

export const chooses = (card: PermissionCard, said: Answer, words: string): boolean =>
  saysOnly(readAnswer(words, said, card), ...ANSWERS[said]);

/** Whether they say yes and nothing else. */
export const onlyAgrees = (card: PermissionCard, words: string): boolean =>
  card.kind === 'question'
    ? (card.qOptions ?? []).some(({ said }) => said && said !== 'reject' && chooses(card, said, words))
    : saysOnly(words, 'yes', 'good', 'go', 'allow', 'run', 'order');
