// Tells an agent what is wrong with the house that it is writing. It never holds the write.
import { messageOf } from '../../../shared/errors.ts';
import { archDropReasons, archPriceDropReason, type Entry } from '../../../shared/house/dropped.ts';
import { archHouseOf } from '../../../shared/house/file.ts';
import { ARCH_LISTS, ARCH_MAX, archIsHouseFile } from '../../../shared/house/model.ts';
import { archLevelsParse } from '../../../shared/house/read-levels.ts';
import { archSiteGap } from '../../../shared/house/site.ts';
import { isRecord, listOf, parseRecord, recordOf } from '../../../shared/values.ts';
import { checkClashes } from './clash-check.ts';
import { archLeftBehind } from './left-behind.ts';
import { checkLevel, entriesOf, numberOf, type Plot, said } from './level-check.ts';
import { checkStorey } from './storey-check.ts';
import { archUnknownFields } from './unknown-fields.ts';

/**
 * Cuts only what is listed, while the heading gives the full count: of 16 problems 14 are shown,
 * then "…and 2 more". Each of the two lists has this limit to itself.
 */
const MAX_ISSUES = 14;
const ALL_WELL =
  'House check: OK (walls closed, openings fit, every room has a door and its furniture, plot laid out).';

/**
 * An empty name falls back to the id, then to the position counted from 1. The label is part of
 * the text by which problems before and after an edit are compared, so a level under another label
 * counts as new unless `renamed` evens it out.
 */
const labelOf = (level: Entry, index: number) => `level ${said(level.name || level.id || index + 1)}: `;
const dropped = (what: string, reason: string) => `${what} is dropped by the app: ${reason}`;

/**
 * Needs the set that problemsOfLevels has filled for the same levels. It compares entries by
 * identity, so both must get the very same parsed objects.
 */
function droppedOfLevels(levels: unknown, reported: ReadonlySet<unknown>): string[] {
  let kept = 0;
  return listOf(levels).flatMap((level, index) => {
    if (!isRecord(level)) return dropped(`level ${index + 1}`, 'it is not an object');
    // Only objects use up a place: a null among the levels is told as dropped but doesn't push a
    // later level over the limit.
    if (++kept > ARCH_MAX.levels) return dropped(`level ${index + 1}`, `at most ${ARCH_MAX.levels} are read`);
    return Object.values(ARCH_LISTS).flatMap((list) =>
      archDropReasons(level, list).flatMap((reason, at) => {
        // The reasons are matched to entries by position, so archDropReasons has to answer one for
        // each entry, in the list's order.
        const entry = listOf(level[list])[at];
        if (!reason || reported.has(entry)) return [];
        // An entry without an id, null included, goes by its position: a lone null in "stairs"
        // becomes "stair number 1".
        const name = said(recordOf(entry).id ?? `number ${at + 1}`);
        return labelOf(level, index) + dropped(`${list.slice(0, -1)} ${name}`, reason);
      }),
    );
  });
}

/** What is named here goes into `reported`. */
function problemsOfLevels(levels: readonly unknown[], plot: Plot, reported: Set<Entry>): string[] {
  const problems: string[] = [];
  for (const [index, level] of levels.entries()) {
    if (!isRecord(level)) continue;
    const report = (problem: string, entry?: Entry) => {
      problems.push(labelOf(level, index) + problem);
      if (entry) reported.add(entry);
    };
    // The level below is the entry before this one. The first level has none, and recordOf turns
    // that into a record so that the checks needn't ask.
    checkLevel(level, plot, report, recordOf(levels[index - 1]));
    checkClashes(level, report);
    checkStorey(level, recordOf(levels[index - 1]), report);
    // Only the last level is looked at, since nothing lies above it for a stair to reach.
    for (const stair of index === levels.length - 1 ? entriesOf(level.stairs) : [])
      report(`stair ${said(stair.id)} leads nowhere, it belongs on the lower of its two levels`, stair);
  }
  return problems;
}

/** Each layout has its own gate and path, since those are items of its first level. */
function problemOfPlot(levels: readonly unknown[], plot: Plot, hasFence: boolean): string[] {
  const outdoors = entriesOf(recordOf(levels[0]).items).map(({ kind }) => kind);
  const missing = ['gate', 'path'].filter((kind) => !outdoors.includes(kind));
  if (!hasFence) missing.push('site.fence');
  // Without a usable plot nothing is said here, because problemsOf already asks for "w" and "h".
  return plot && missing.length > 0 ? [`plot is not laid out: missing ${missing.join(', ')}`] : [];
}

function problemOfSetback(levels: readonly unknown[], site: unknown): string[] {
  // The setback is read from the parsed house and not from the raw site, so there is a number to
  // compare even if the file has none.
  const house = archHouseOf({ site }, archLevelsParse(levels));
  const { setback } = house.site;
  // With no level that can be read there is nothing to measure, and a gap equal to the setback
  // keeps the check silent.
  const gap = house.levels.length > 0 ? archSiteGap(house) : setback;
  if (gap >= setback) return [];
  // A house that reaches over the edge has a negative gap and is told as 0 mm.
  const place = `${Math.max(0, Math.round(gap))} mm from the plot's edge`;
  return [`the house stands ${place}, nearer than "site.setback" ${setback}: move it, or tell the person`];
}

/** The person may have left one blank, to draw it later. */
const isBlank = (levels: readonly unknown[]) =>
  levels.every((level) => listOf(recordOf(level).walls).length === 0);

function problemsOfLayouts({ alts, site }: Entry, plot: Plot): string[] {
  let kept = 0;
  return listOf(alts).flatMap((layout, index) => {
    const { name: title, levels: drawn } = recordOf(layout);
    // By its name: an agent may have put another layout in front of it.
    const name = `"alts" entry "${said(title || index + 1).replaceAll('"', "'")}"`;
    const levels = listOf(drawn);
    if (levels.length === 0) return dropped(name, 'it has no "levels"');
    // Layouts without levels were answered above and take no place in this count.
    if (++kept > ARCH_MAX.alts) return dropped(name, `at most ${ARCH_MAX.alts} are read`);
    // Each layout has a set of its own, filled by problemsOfLevels and then read by
    // droppedOfLevels.
    const reported = new Set<Entry>();
    // Blank means without walls on any level. Such a layout is spared the drawing checks, but
    // entries that the app drops are still told. The fence is passed as present because it belongs
    // to the shared site and is asked for once, with the open layout.
    const problems = isBlank(levels)
      ? []
      : [
          ...problemsOfLevels(levels, plot, reported),
          ...problemOfPlot(levels, plot, true),
          ...problemOfSetback(levels, site),
        ];
    return [...problems, ...droppedOfLevels(levels, reported)].map((problem) => `${name}, ${problem}`);
  });
}

const droppedOfPrices = (prices: unknown): string[] =>
  Object.entries(recordOf(prices)).flatMap(([code, entry], index) => {
    const reason = archPriceDropReason(code, entry, index);
    return reason ? dropped(`price "${said(code)}"`, reason) : [];
  });

function problemsOf(house: Entry): string[] {
  const problems: string[] = [];
  const reported = new Set<Entry>();
  const levels = listOf(house.levels);
  const site = recordOf(house.site);
  if (house.app !== 'varnolt-arch') problems.push('top level needs "app":"varnolt-arch" and "version":1');
  if (levels.length === 0) problems.push('no "levels"');
  const [w, h] = [numberOf(site.w), numberOf(site.h)];
  // Both must be above 0, and NaN fails that comparison as well. Otherwise the plot is undefined
  // and the checks of the levels get none.
  const plot = w > 0 && h > 0 ? { w, h } : undefined;
  if (!plot) problems.push('"site" needs "w" and "h"');
  // The order matters: arguments are evaluated from left to right, and problemsOfLevels must have
  // filled `reported` before droppedOfLevels reads it. Swapped, an entry could be told twice. It
  // is also the order in which a long list is cut.
  return problems.concat(
    problemsOfLevels(levels, plot, reported),
    problemOfPlot(levels, plot, Boolean(site.fence)),
    problemOfSetback(levels, site),
    droppedOfLevels(levels, reported),
    problemsOfLayouts(house, plot),
    droppedOfPrices(house.prices),
    archUnknownFields(house),
  );
}

function listed(heading: string, problems: readonly string[]): string {
  if (problems.length === 0) return '';
  const lines = problems.slice(0, MAX_ISSUES);
  if (problems.length > MAX_ISSUES) lines.push(`…and ${problems.length - MAX_ISSUES} more`);
  return `\n${heading} (${problems.length}):${lines.map((line) => `\n- ${line}`).join('')}`;
}

/** The entries under the names that they have `now`. */
const renamed = (entries: unknown, now: unknown): Entry[] =>
  entriesOf(entries).map((entry) => ({
    ...entry,
    name: entriesOf(now).find(({ id }) => id === entry.id)?.name ?? entry.name,
  }));

/** What was only renamed since lacks nothing new. */
function problemsBefore(earlier: Entry, house: Entry): string[] {
  // Levels and rooms are matched by id and only their names are taken over. A room without a match
  // keeps its old name. The other layouts stay as they were.
  const levels = renamed(earlier.levels, house.levels).map((level) => ({
    ...level,
    rooms: renamed(level.rooms, entriesOf(house.levels).find(({ id }) => id === level.id)?.rooms),
  }));
  // Checks the earlier house twice, under its old names and under the new ones. A room called
  // "Bedroom" then and "Nursery" now is thus known by either line.
  return [...problemsOf(earlier), ...problemsOf({ ...earlier, levels })];
}

/**
 * The empty text for any other file. With the text `before` an edit, what the person's house lacked already is told
 * apart. `broughtIn` keeps what the earlier edits of a turn broke: that is the agent's to mend, also after the next one.
 */
export function archCheckText(
  filePath: string,
  text: string,
  before = '',
  broughtIn = new Set<string>(),
): string {
  if (!archIsHouseFile(filePath)) return '';
  let house: unknown;
  try {
    house = JSON.parse(text);
  } catch (error) {
    return `\nHouse check: the file is not valid JSON (${messageOf(error)}). Fix it, the app cannot open it.`;
  }
  // Without a record from before, nothing is known and each problem counts as the agent's own.
  const earlier = parseRecord(before);
  const problems = [
    ...problemsOf(recordOf(house)),
    ...(earlier ? archLeftBehind(earlier, recordOf(house)) : []),
  ];
  if (problems.length === 0) return `\n${ALL_WELL}`;
  // A layout lacks as much once it is copied, renamed or opened.
  const inAnyLayout = (problem: string) => problem.replace(/^"alts" entry "[^"]*", /, '');
  // Cuts the layout's label off both sides before they are compared: '"alts" entry "Copy", level
  // Below: …' and 'level Below: …' are then the same problem, whichever layout is open.
  const known = earlier ? problemsBefore(earlier, recordOf(house)).map(inAnyLayout) : [];
  // The path is part of the key, since the set may serve several files in one turn and two houses
  // can lack the same thing.
  const keyOf = (problem: string) => `${filePath}\n${inAnyLayout(problem)}`;
  const isKnown = (problem: string) => known.includes(inAnyLayout(problem)) && !broughtIn.has(keyOf(problem));
  const own = problems.filter((problem) => !isKnown(problem));
  // Runs after `own` is settled. The second list below asks isKnown again, and the keys added here
  // don't change its answer: what is in `own` was either not known before or had its key in the
  // set already.
  for (const problem of own) broughtIn.add(keyOf(problem));
  return [
    listed('House check, fix before you finish', own),
    listed(
      'House check, there before this edit: fix them in a house that you make, leave them in one that you were asked to change otherwise',
      problems.filter(isKnown),
    ),
  ].join('');
}
