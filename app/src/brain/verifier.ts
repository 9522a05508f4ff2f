// The prompt of an answer's second pass, and the checklist that it walks.
import { listOf, recordOf } from '../shared/values.ts';
import type { Brain } from './brain-types.ts';

class VerifierError extends Error {
  override readonly name = 'VerifierError';
}

interface ChecklistItem {
  readonly id: string;
  readonly text: string;
}

const trimmed = (value: unknown) => String(value ?? '').trim();

/**
 * One bad item fails the whole list, so a caller gets either every item with text or an exception.
 * The error counts from 1, as a person would.
 */
export function normalizeChecklist(checklist: unknown): ChecklistItem[] {
  if (listOf(checklist).length === 0)
    throw new VerifierError('Чек-лист пуст: нужен непустой массив пунктов (строки или { id, text }).');
  return listOf(checklist).map((element, index) => {
    const isText = typeof element === 'string';
    const item = isText ? { id: undefined, text: element } : recordOf(element);
    const text = trimmed(item.text);
    // The position fills in only for a null or undefined id: a second item given as a plain string
    // becomes C2, while a numeric id 7 becomes the string "7".
    if (text) return { id: String(item.id ?? `C${index + 1}`), text };
    const fault = isText ? 'пустой' : 'должен быть строкой или { id, text }';
    throw new VerifierError(`Пункт чек-листа #${index + 1} ${fault}.`);
  });
}

const formatChecklist = (checklist: unknown) =>
  normalizeChecklist(checklist)
    .map(({ id, text }) => `${id}: ${text}`)
    .join('\n');

/**
 * Task and solution are trimmed before the checks, so whitespace alone counts as missing. The
 * checklist is judged last, while the template is being filled, and an empty or faulty one throws
 * from normalizeChecklist.
 */
export function buildVerifyPrompt(options: { task?: unknown; solution?: unknown; checklist?: unknown } = {}) {
  const [task, solution] = [trimmed(options.task), trimmed(options.solution)];
  if (!task) throw new VerifierError('Нет task (исходная задача).');
  if (!solution) throw new VerifierError('Нет solution (первое решение модели).');
  return `Ты — ИИ-помощник разработчика. Ниже ТВОЁ первое решение задачи и ЧЕК-ЛИСТ требований.
Самопроверка: пройди по КАЖДОМУ пункту чек-листа, найди, что пропущено в коде, и выдай ПОЛНОЕ ИСПРАВЛЕННОЕ
решение, где каждый пункт закрыт реальным кодом (не комментарием). Не создавай файлов.

ЗАДАЧА:
${task}

ТВОЁ ПЕРВОЕ РЕШЕНИЕ:
${solution}

ЧЕК-ЛИСТ:
${formatChecklist(options.checklist)}

Верни ТОЛЬКО итоговый исправленный код + 1-2 строки, что исправил.`;
}

/** In the order of the data. An empty list means that a second pass has nothing to check. */
export function collectAcceptance(brain: Brain, enabledSkillIds: readonly string[]): ChecklistItem[] {
  // Numbers for items without an id are given after the blank texts are gone, and they run on
  // across skills. With two such items in skill a and one in skill b, the ids are a/1, a/2 and
  // b/3. The order of enabledSkillIds has no effect.
  return brain.skills.items
    .filter(({ id }) => enabledSkillIds.includes(id))
    .flatMap(({ id: skill, acceptance = [] }) => acceptance.map((item) => ({ skill, ...item })))
    .filter(({ text }) => trimmed(text))
    .map(({ skill, id, text }, index) => ({ id: `${skill}/${id ?? index + 1}`, text: trimmed(text) }));
}
