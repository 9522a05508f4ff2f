// After a turn in which nobody was asked: what was done, what failed, what came up. It is made from the feed's own
// steps, never from the model's account.
import type { ChatMessage } from '../../shared/chat-records.ts';
import { type DoneStep, doneWork, isWholePath, shownName, stillThere } from '../../shared/done-work.ts';
import { fileRef } from '../../shared/file-ref.ts';
import { IS_MEDIA_ORDER } from '../../shared/media/names.ts';
import type { LeftUndone } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { fileLink } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import type { AskedQuestion } from '../state/turns.ts';
import { pinToBottom } from '../turns/turn-place.ts';
import { actKindOf, foldKeyOf } from './act-kinds.ts';
import { asidesOf } from './answer-aside.ts';
import type { FeedTurn } from './feed-turn.ts';
import { homeOf } from './file-chip-open.ts';
import { keepReport } from './kept-reports.ts';
import { tellApartInProject } from './names-apart.ts';
import { leftUndone, type StepRow } from './step-row.ts';

const TURN_REPORT_MAX = 12;

const DEEDS = ['changed', 'created', 'deleted'] as const;

interface ReportStep extends DoneStep {
  /** In which its command ran. */
  readonly project?: string | undefined;
  readonly done: boolean;
  /** One of several tries worked, whatever became of the last: its file is changed. */
  readonly worked?: boolean;
  /** All that it had changed is elsewhere now, or gone. */
  readonly hasLeft?: boolean | undefined;
  /** The same as `changed` of commands that have only built the project. */
  readonly built?: number;
  readonly builtNames?: readonly string[];
  /** The files that it moved. */
  readonly moves?: readonly (readonly [from: string, to: string])[];
  readonly leftUndone?: readonly LeftUndone[];
  readonly unseenProjects?: readonly string[] | undefined;
}

interface Section {
  readonly key: string;
  readonly items: readonly string[];
  /** Where the files among them lie, by their names there. */
  readonly paths?: ReadonlyMap<string, string>;
  /** How many more files there are, without their names. */
  readonly unnamed?: number;
}

/** The files by their names at the end of the turn. Of what was created in it, no move needs a word. */
function withLastNames(steps: readonly ReportStep[]): ReportStep[] {
  const created = new Set<string>();
  return steps.flatMap((step, at) => {
    const later = steps.slice(at + 1).flatMap(({ moves = [] }) => moves);
    const files = step.files?.map((path) =>
      later.reduce((now, [from, to]) => (now === from ? to : now), path),
    );
    if (step.moves?.length && files?.every((path) => created.has(path))) return [];
    if (step.act === 'write') for (const path of files ?? []) created.add(path);
    return [{ ...step, ...(files && { files }) }];
  });
}

/** Of very many files a command names only some: how many more there are. */
function unnamedIn(steps: readonly Pick<ReportStep, 'changed' | 'changedNames'>[]): number {
  const named = new Set<string>();
  /** In which there are such. */
  const folders = new Set<string>();
  const folderOf = (name: string) => name.slice(0, name.lastIndexOf('/') + 1);
  return steps.reduce((before, { changed = 0, changedNames = [] }) => {
    const more = changedNames.length > 0 ? changed - changedNames.length : 0;
    // A letter that is touched up later was most likely one of them.
    const nowNamed = changedNames.filter((name) => !named.has(name) && folders.has(folderOf(name)));
    const sum = Math.max(0, before - nowNamed.length);
    if (more > 0) for (const name of changedNames) folders.add(folderOf(name));
    // A build that runs again makes the same files.
    const isAgain = changedNames.some((name) => named.has(name));
    for (const name of changedNames) named.add(name);
    return isAgain ? Math.max(sum, more) : sum + more;
  }, 0);
}

export function turnReportSections(
  steps: readonly ReportStep[],
  questions: readonly AskedQuestion[] = [],
  before: readonly string[] = [],
  undone: readonly string[] = [],
  home?: string,
): Section[] {
  const unique = (labels: readonly string[]) => [...new Set(labels.filter(Boolean))];
  const worked = steps.filter((step) => step.worked || step.changed || step.built || step.done);
  const lastNamed = withLastNames(worked);
  // Whoever has a source changed doesn't look for its build.
  const hasWork = before.length > 0 || lastNamed.some((step) => doneWork(step, t).length > 0);
  const builds = (hasWork ? [] : worked).map(({ built = 0, builtNames = [] }) => ({
    changed: built,
    changedNames: builtNames,
  }));
  const paths = unique([
    ...before.filter(isWholePath),
    ...lastNamed.flatMap(({ files = [], changedNames = [] }) => [...changedNames, ...files]),
    ...builds.flatMap(({ changedNames }) => changedNames),
  ]);
  const done = new Set(lastNamed.flatMap(({ files = [], changedNames = [] }) => [...files, ...changedNames]));
  // No file stands there and under "Done" at once.
  const notDone = (deed: (typeof DEEDS)[number], path: string) =>
    done.has(path) ? '' : t(`main.tasks.not.${deed}`, { files: shownName(paths, path, home) });
  function failedWork({ label, project, leftUndone = [], unseenProjects }: ReportStep) {
    const isElsewhere = project && home && !`${project}/`.startsWith(`${home}/`);
    const inItsProject = (run: string) =>
      `${run || label}${isElsewhere ? ` (${shownName([], project, home)})` : ''}`;
    // In the person's own terminal it may work.
    const projects = unseenProjects?.join(', ');
    const runOf = (run: string) =>
      projects ? t('turnReport.unseen', { run: inItsProject(run), projects }) : inItsProject(run);
    return leftUndone.flatMap(({ runs = [], tests = [], ...files }) => [
      ...DEEDS.flatMap((deed) => files[deed]?.map((path) => notDone(deed, path)) ?? []),
      ...[...runs, ...tests].map(runOf),
    ]);
  }
  // What a command has changed may be a build of thousands of files: the agent's own edits stand before it.
  const byCommand = ({ changed }: ReportStep) => Boolean(changed);
  const there = lastNamed.filter(({ hasLeft }) => !hasLeft);
  const ordered = [...there.filter((step) => !byCommand(step)), ...there.filter(byCommand)];
  const isDone = (path: string) => !undone.includes(path) && !IS_MEDIA_ORDER.test(path);
  const shown = (work: string) => (isWholePath(work) ? shownName(paths, work, home) : work);
  const built = builds.flatMap(({ changedNames }) => changedNames);
  const work = [...before, ...ordered.flatMap((step) => doneWork(step, t)), ...built].filter(isDone);
  // Older notes of what was done before a crash have only the name.
  const isFile = (work: string) =>
    isWholePath(work) ? !work.endsWith('/') : before.includes(work) && fileRef(work);
  const links = work.filter(isFile).map((work) => [shown(work), work] as const);
  const unnamed = unnamedIn([...ordered, ...builds]);
  const asked = questions
    .filter(({ text }) => text)
    .map(
      ({ text, state, answer }) =>
        `${text} — ${answer || t(`turnReport.q.${state === 'unanswered' ? 'open' : state}`)}`,
    );
  return [
    {
      key: 'done',
      items: unique(work.map(shown)),
      ...(links.length > 0 && { paths: new Map(links) }),
      ...(unnamed > 0 && { unnamed }),
    },
    { key: 'failed', items: unique(steps.flatMap(failedWork).map(shown)) },
    { key: 'questions', items: asked },
  ].filter(({ items }) => items.length > 0);
}

const stepOf = (row: StepRow): ReportStep => ({
  act: row.dataset.act ?? '',
  label: row._base ?? '',
  project: row._project,
  name: row._name,
  // A row that holds several tries keeps the mark of the worst. What a later step has made good was not done here.
  done:
    row._lastOutcome === 'SUCCEEDED' || (row.classList.contains('done') && !row.classList.contains('failed')),
  changed: row._changed ?? 0,
  changedNames: row._changedNames ?? [],
  built: row._built ?? 0,
  builtNames: row._builtNames ?? [],
  files: row.dataset.act === 'folder' ? [...(row._files ?? [])] : (row._changedFiles ?? []),
  hasLeft: row._hasLeft,
  moves: [...(row._moves ?? [])].flatMap(([id, move]) =>
    row._outcomes?.get(id) === 'SUCCEEDED' ? [move] : [],
  ),
  leftUndone: leftUndone(row),
  unseenProjects: row._unseenProjects,
  worked: [...(row._outcomes?.values() ?? [])].includes('SUCCEEDED'),
});

const stepsOf = ({ bubble }: Pick<FeedTurn, 'bubble'>) =>
  [...bubble.querySelectorAll<StepRow>('.step')].map(stepOf);

/** What the turn has changed so far: files by their whole paths. */
function doneIn(turn: Pick<FeedTurn, 'bubble'>): readonly string[] {
  const { items = [], paths } = turnReportSections(stepsOf(turn)).find(({ key }) => key === 'done') ?? {};
  return items.map((item) => paths?.get(item) ?? item);
}

const STEPS_KEPT = 40;
/** What a step of the model came to. One without an end may have done its work. */
const ENDS: Readonly<Record<string, string>> = { SUCCEEDED: '', FAILED: ' (failed)', DECLINED: ' (refused)' };

/** What a cut answer keeps of its work. A model by key has no other memory of it: asked to go on, it would do it again. */
export function workBeforeCut(turn: Pick<FeedTurn, 'bubble' | 'steps'>): Pick<ChatMessage, 'done' | 'steps'> {
  const done = doneIn(turn);
  const steps = [...turn.steps].flatMap(([id, row]: [string, StepRow]) => {
    if (foldKeyOf(actKindOf(row.dataset.act)) === 'look') return [];
    const end = ENDS[row._outcomes?.get(id) ?? ''] ?? ' (without a known end: it may be done)';
    return [row._base, row._rewrites?.get(id)].filter(Boolean).join(': ') + end;
  });
  return { ...(done.length > 0 && { done }), ...(steps.length > 0 && { steps: steps.slice(-STEPS_KEPT) }) };
}

/** What was done before a crash, which left no report, since the last answer that has one. */
function doneBeforeCrash({ chat, bubble, gone = [] }: FeedTurn): string[] {
  const isOwn = ({ cid }: ChatMessage) => cid !== undefined && cid === bubble.dataset.cid;
  const earlier = chat?.messages?.filter((message) => message.role === 'bot' && !isOwn(message)) ?? [];
  return earlier
    .slice(earlier.findLastIndex(({ cut }) => cut !== 'died') + 1)
    .flatMap(({ done = [] }) => stillThere(done, gone));
}

/** The mode is the main process's to tell: without its word there is no report. */
export async function showTurnReport(turn: FeedTurn): Promise<void> {
  const missing: ReportStep = {
    act: '',
    label: '',
    done: false,
    leftUndone: [{ created: turn.missing ?? [] }],
  };
  const steps = [...stepsOf(turn), missing];
  const sections = turnReportSections(
    steps,
    turn.questions,
    doneBeforeCrash(turn),
    turn.undone,
    homeOf(turn.bubble),
  );
  if (sections.length === 0) return;
  const mode = await sundrel()
    ?.permGet?.(turn.agent ?? 'claude')
    .catch(() => undefined);
  if (!mode?.ok || mode.value !== 'auto' || !turn.answerEl.isConnected) return;
  pinToBottom(turn, () => {
    turn.bubble.querySelector('.turn-report')?.remove();
    const report = el('div', 'turn-report', ...sections.flatMap(drawSection));
    // Only what still waits for the person is marked.
    if (turn.questions?.every(({ state }) => state === 'answered' || state === 'followed'))
      report.classList.add('is-answered');
    turn.answerEl.after(report);
    // The saved answer has no report: there the workspace's own line tells of these.
    const files = steps.flatMap(({ leftUndone = [] }) =>
      leftUndone.flatMap((left) => DEEDS.flatMap((deed) => left[deed] ?? [])),
    );
    const isTold = (text: string) =>
      text
        .split(/[:՝] /, 2)[1]
        ?.split(', ')
        .every((name) => files.some((path) => path.endsWith(`/${name}`)));
    const told = asidesOf(turn).filter((aside) => isTold(aside.textContent));
    for (const aside of told) aside.classList.add('is-hidden');
    keepReport(turn.bubble.dataset.cid, { report, told: told.map((aside) => aside.textContent) });
    void tellApartInProject(report);
  });
}

function drawSection({ key, items, paths, unnamed = 0 }: Section): HTMLElement[] {
  const shown = (text: string) => (paths?.has(text) ? fileLink(text, paths.get(text)) : text);
  const listOf = (some: readonly string[]) => el('ul', '', ...some.map((text) => el('li', '', shown(text))));
  const [first, rest] = [items.slice(0, TURN_REPORT_MAX), items.slice(TURN_REPORT_MAX)];
  const more = el('summary', 'more', t('turnReport.more', { n: rest.length + unnamed }));
  const last = unnamed > 0 ? [t('turnReport.more', { n: unnamed })] : [];
  return [
    el('div', `turn-report-head ${key}`, t(`turnReport.${key}`)),
    listOf(first),
    ...(rest.length + unnamed > 0 ? [el('details', '', more, listOf([...rest, ...last]))] : []),
  ];
}
