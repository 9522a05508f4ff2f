// The board of a plan: four sections by status, numbered items, and one permanent number for each.
import { BOLD_TASK_ID_RE, isBoardHeader, itemNumber, planTaskRows, URGENT_MARKER } from './task-id-format.ts';

export const PLAN_REL = '02_ПЛАН/00_ПЛАН.md';
/** In code points. Details live in the detailed plan, or the board turns into a chronicle. */
export const PLAN_ROW_MAX = 400;

const GREEN = '🟢';
/**
 * The done section must stay first, because OPEN_SECTIONS drops it by position. The words are in
 * capitals because parsePlan compares them with an upper-cased heading; the first word of each
 * list also appears in the message about a missing section.
 */
const PLAN_SECTIONS = [
  { key: 'done', emoji: GREEN, title: 'Сделано', words: ['СДЕЛАНО'] },
  { key: 'review', emoji: '🔵', title: 'На проверке', words: ['НА ПРОВЕРКЕ', 'ПРОВЕР'] },
  { key: 'todo', emoji: '🟡', title: 'Доделать', words: ['ДОДЕЛАТЬ', 'В РАБОТЕ'] },
  { key: 'notStarted', emoji: '⚪', title: 'Не начато', words: ['НЕ НАЧАТО'] },
] as const;
const OPEN_SECTIONS = PLAN_SECTIONS.slice(1);

/** "- 🟡 3. **AB-12** …": the place in the section stands after the bullet and the row's mark, if any. */
const NUMBERED_ITEM = /^(?:[-*]\s+)?(?:[🟢🔵🟡⚪🔴]\s*)?(\d+)[.)]\s/u;
/**
 * A 🔵 anywhere in the row is enough. Otherwise a phrase decides, in any case and with е or ё:
 * "Ждет живой приёмки" matches.
 */
const STILL_WAITS =
  /🔵|готово к проверке|требует живой проверки|жд[её]т(?:\s+живой)?\s+(?:проверки|при[её]мки|подтверждения)|не\s+(?:проверен|подтвержден)/iu;

type SectionKey = (typeof PLAN_SECTIONS)[number]['key'];

interface ParsedPlan {
  /** Indexes into `lines`; a body ends before `bodyEnd`. */
  readonly sections: Partial<Record<SectionKey, { bodyStart: number; bodyEnd: number }>>;
  readonly missing: readonly SectionKey[];
  readonly lines: readonly string[];
}

function parsePlan(text: string): ParsedPlan {
  const lines = text.split('\n');
  const headers = lines.flatMap((line, index) =>
    isBoardHeader(line) ? { index, title: line.toUpperCase() } : [],
  );
  const sections: ParsedPlan['sections'] = {};
  for (const { key, emoji, words } of PLAN_SECTIONS) {
    // A heading needs both the emoji and one of the words. If two headings fit, the first one wins
    // and the body of the second is not read as that section.
    const at = headers.findIndex(
      ({ title }) => title.includes(emoji) && words.some((word) => title.includes(word)),
    );
    // When nothing fits, `at` is -1 and this is undefined, so the key stays unset and ends up in
    // `missing`.
    const header = headers[at];
    if (header)
      sections[key] = {
        bodyStart: header.index + 1,
        bodyEnd: headers[at + 1]?.index ?? lines.length,
      };
  }
  return { sections, missing: PLAN_SECTIONS.map(({ key }) => key).filter((key) => !sections[key]), lines };
}

/**
 * Indexes returned here refer to the whole text, not to the section, so callers add 1 for a line
 * number and fixPlanText can use them directly. A missing section gives the range 0 to 0, which is
 * empty.
 */
function bodyOf({ sections, lines }: ParsedPlan, key: SectionKey): { line: string; index: number }[] {
  const { bodyStart = 0, bodyEnd = 0 } = sections[key] ?? {};
  return lines.slice(bodyStart, bodyEnd).map((line, offset) => ({ line, index: bodyStart + offset }));
}

/**
 * Looks at the whole line, not just the row's mark: "кнопки 🟢" at the end of a row counts as
 * green.
 */
const greenIn = (plan: ParsedPlan, key: SectionKey) =>
  bodyOf(plan, key).filter(({ line }) => line.includes(GREEN));

export function checkPlanText(text: string): string[] {
  const plan = parsePlan(text);
  const missing = PLAN_SECTIONS.filter(({ key }) => plan.missing.includes(key)).map(
    ({ title, emoji, words }) => `${PLAN_REL}: нет раздела «${title}» (${emoji} ${words[0]})`,
  );
  const open = OPEN_SECTIONS.flatMap(({ key, title }) => [
    ...greenIn(plan, key).map(
      ({ index }) =>
        `${PLAN_REL}:${index + 1}: 🟢 в разделе «${title}» — зелёное только в «Сделано» (--fix перенесёт).`,
    ),
    ...numberingFaults(bodyOf(plan, key), title),
  ]);
  // Only lines with a bold task number are judged, so a plain remark in the done section may
  // mention waiting for a check.
  const unverified = bodyOf(plan, 'done')
    .filter(({ line }) => BOLD_TASK_ID_RE.test(line) && STILL_WAITS.test(line))
    .map(
      ({ index }) =>
        `${PLAN_REL}:${index + 1}: непроверенное в «Сделано» — пункт сам говорит, что ещё ждёт проверки или подтверждения.`,
    );
  return [...missing, ...open, ...unverified, ...checkPlanCodes(text).messages, ...rowFaults(text)];
}

/** One message for a section, at the first item that breaks the run. */
function numberingFaults(body: ReturnType<typeof bodyOf>, title: string): string[] {
  let expected = 1;
  for (const { line, index } of body) {
    const found = NUMBERED_ITEM.exec(line)?.[1];
    // Headings, notes and items without a number neither advance the count nor break it.
    if (found === undefined) continue;
    // Each section starts again from 1. For 1, 3, 4 the message says that 2 was expected and 3
    // stands there; 4 is not mentioned, as one gap would shift all the items after it.
    if (Number(found) !== expected)
      return [
        `${PLAN_REL}:${index + 1}: раздел «${title}» — нумерация сбита: ожидался ${expected}, стоит ${found} (перенумеровать вручную, авто-правки нет).`,
      ];
    expected++;
  }
  return [];
}

function rowFaults(text: string): string[] {
  const messages: string[] = [];
  for (const { id, status, rowMarker, line, lineNumber } of planTaskRows(text)) {
    const place = `${PLAN_REL}:${lineNumber}: ${id}`;
    // Spreading counts code points: 🙂 is one here but two in `line.length`. The measure covers the
    // whole line, bullet and number included, and exactly PLAN_ROW_MAX still passes.
    const { length } = [...line];
    if (length > PLAN_ROW_MAX)
      messages.push(
        `${place} — пункт длиннее мерки, подробности живут в детальном плане: ${length} > ${PLAN_ROW_MAX}`,
      );
    // A row without a mark takes its section's status, and 🔴 means urgency rather than status, so
    // neither can contradict the section.
    if (rowMarker && rowMarker !== URGENT_MARKER && rowMarker !== status)
      messages.push(`${place} стоит в разделе ${status}, но строка помечена ${rowMarker}.`);
  }
  return messages;
}

/** Every item's permanent number, whatever its section. */
const collectPlanCodes = (text: string): { code: string; line: number }[] =>
  text.split('\n').flatMap((line, index) => {
    const code = itemNumber(line);
    return code ? { code, line: index + 1 } : [];
  });

export function checkPlanCodes(text: string): { messages: string[]; codes: Map<string, number> } {
  const codes = new Map<string, number>();
  const messages: string[] = [];
  for (const { code, line } of collectPlanCodes(text)) {
    const first = codes.get(code);
    if (first)
      messages.push(
        `${PLAN_REL}:${line}: номер обязан быть уникальным, а ${code} уже занят строкой ${first}`,
      );
    else codes.set(code, line);
  }
  return { messages, codes };
}

/** Moves the green lines of the open sections to the end of the done one. Numbering is never mended. */
export function fixPlanText(text: string): { text: string; moved: string[] } {
  const plan = parsePlan(text);
  const end = plan.sections.done?.bodyEnd;
  // Without a done section there is nowhere to move to, so the text comes back untouched.
  if (end === undefined) return { text, moved: [] };
  // Keyed by line index, so the map serves both as the list of lines to move and as the set to
  // leave out below. The order is that of OPEN_SECTIONS, then that of the lines within each
  // section.
  const green = new Map(
    OPEN_SECTIONS.flatMap(({ key }) => greenIn(plan, key)).map(({ index, line }) => [index, line]),
  );
  // The comparison reads as `(index < end) === before`: true keeps the lines up to the end of the
  // done section, false keeps the rest.
  const kept = (before: boolean) =>
    plan.lines.filter((_, index) => index < end === before && !green.has(index));
  const moved = [...green.values()];
  // The moved lines go in just before the heading after the done section, and so after any blank
  // line that closes it. No line is added, lost or rewritten.
  return { text: [...kept(true), ...moved, ...kept(false)].join('\n'), moved };
}
