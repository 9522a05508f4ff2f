// The order of a repository's documents, computed afresh from the disk at every request. Nobody can set it.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { applicationFolder } from '../../../control-core/trust/application-folder.ts';
import { type DocsStatus, type DocsStatusEntry, docsBridge } from '../../../shared/channels/docs.ts';
import { messageOf } from '../../../shared/errors.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { writeFileAtomic } from '../files/atomic-write.ts';
import {
  checkDetailLinks,
  checkTaskFiles,
  checkUrgentDescribed,
  type DetailFinding,
  sectionsOf,
} from './detail-links.ts';
import { DETAIL_DIR_REL, detailPlanFiles, isMarkdownFile } from './detail-plan-files.ts';
import * as law from './docs-law.ts';
import { checkPlanText, fixPlanText, PLAN_REL } from './plan-board.ts';

export { RULES } from './docs-rules.ts';

/**
 * Only runChecks accepts both options; computeStatus picks `root` alone, so a request over the
 * channel can't rewrite the board.
 */
interface Options {
  /** By default the folder of the workspace's own sources. */
  readonly root?: string;
  /** Moves the board's green rows into its done section. */
  readonly fix?: boolean;
}

/**
 * The path given to findings about the tree as a whole, where the message itself names the file or
 * folder.
 */
const ROOT_REL = '.';
/** Installed or generated: a checkout holds them, and the map of folders does not. */
const EXCLUDE_DIRS = ['node_modules', 'dist', 'build', 'out', 'coverage'];

const on = (path: string, reasons: readonly string[]): DocsStatusEntry[] =>
  reasons.map((reason) => ({ path, level: 'error', reason }));
const onParts = (findings: readonly DetailFinding[]) =>
  findings.flatMap(({ rel, message }) => on(rel, [message]));

/** The channel takes no argument, so a window can't point the check at another folder. */
export function register<Event>(registry: Registry<Event>): void {
  serve(registry, docsBridge, {
    docsStatus() {
      try {
        return computeStatus();
      } catch (error) {
        // Some reads below can throw, such as listing a root that does not exist. The window then
        // gets `ok: false` with an error text and no entries, which differs from a finished check
        // that found something.
        return { ok: false, entries: [], error: messageOf(error) };
      }
    },
  });
}

export function computeStatus({ root = applicationFolder() }: Pick<Options, 'root'> = {}): DocsStatus {
  const { entries } = collect({ root });
  return { ok: entries.length === 0, root, entries };
}

/** The same findings for a developer's tool. */
export function runChecks(options: Options = {}): { ok: boolean; messages: string[]; fixes: string[] } {
  const { entries, fixes } = collect(options);
  return { ok: entries.length === 0, messages: entries.map(({ reason }) => reason), fixes };
}

/** The findings stand in a fixed order: the board, the detailed plan, the archive, the root. */
function collect({ root = applicationFolder(), fix = false }: Options = {}): {
  entries: DocsStatusEntry[];
  fixes: string[];
} {
  const board = join(root, PLAN_REL);
  // Without a board the detailed plan is not compared either, since each of its sections would be
  // reported as absent from the board. The folders are still checked, and `code` lets a caller
  // recognise this case without reading the message.
  if (!existsSync(board)) {
    const reason = `${PLAN_REL}: файл плана не найден`;
    return {
      entries: [{ path: PLAN_REL, level: 'error', reason, code: 'plan-missing' }, ...folderFindings(root)],
      fixes: [],
    };
  }
  const read = readFileSync(board, 'utf8');
  // Everything after this works on `text`, not on `read`, so rows that were just moved are not
  // reported as misplaced.
  const { text, moved } = fix ? fixPlanText(read) : { text: read, moved: [] };
  // A board with nothing to move is not written at all.
  if (moved.length > 0) writeFileAtomic(board, text);
  return {
    entries: [...on(PLAN_REL, checkPlanText(text)), ...detailFindings(root, text), ...folderFindings(root)],
    fixes: moved.map((line) => `перенёс в «Сделано»: ${line.trim()}`),
  };
}

function detailFindings(root: string, planText: string): DocsStatusEntry[] {
  const parts = detailPlanFiles(root).flatMap((rel) => {
    const text = law.readDocument(join(root, rel));
    // An unreadable file is left out, so its sections count as not described and no task-file
    // check is made for it.
    return text === null ? [] : { rel, text };
  });
  // With no section in any file, a single finding for the folder replaces the comparison;
  // otherwise each urgent item would add its own message about the same cause.
  const links =
    sectionsOf(parts).length > 0
      ? [
          ...onParts(checkDetailLinks(planText, parts)),
          ...on(PLAN_REL, checkUrgentDescribed(planText, parts).messages),
        ]
      : on(DETAIL_DIR_REL, [
          `детального плана нет ни одним файлом: в папке ${DETAIL_DIR_REL}/ нет ни одного .md с разделом задачи`,
        ]);
  // Runs in both cases, because a task file without its section or its link on the map is a
  // finding of its own.
  return [...links, ...onParts(checkTaskFiles(parts))];
}

function folderFindings(root: string): DocsStatusEntry[] {
  // Unlike entriesOf, this throws when the folder can't be listed, so an unreadable root ends in
  // an error and does not pass for an empty one.
  const entries = readdirSync(root, { withFileTypes: true });
  // The exclusion applies to names directly in the root. The same list then serves the archive
  // check, the document scan and the folder map.
  const folders = entries
    .filter((entry) => entry.isDirectory() && !EXCLUDE_DIRS.includes(entry.name))
    .map(({ name }) => name);
  const index = join(root, law.ARCHIVE_INDEX_REL);
  // Without an index its contents are not checked, or each archived thing would be reported as
  // lacking a row; checkArchives receives the flag instead. When the index exists its folder
  // exists too, so the listing below has something to read.
  const indexed = existsSync(index);
  const { docs, subDirs } = law.scanDocs(root, folders);
  return [
    ...on(law.ARCHIVE_DIR, law.checkArchives(folders, indexed)),
    ...on(
      law.ARCHIVE_INDEX_REL,
      indexed
        ? law.checkArchiveIndex(readdirSync(join(root, law.ARCHIVE_DIR)), readFileSync(index, 'utf8'))
        : [],
    ),
    ...on(ROOT_REL, [
      ...law.checkRootMd(entries.filter(isMarkdownFile).map(({ name }) => name)),
      ...law.checkRootStandardLinks(root),
      ...law.checkDirMap(folders, subDirs),
      ...law.checkDocPlacement(docs),
      ...law.checkDocDuplicates(docs),
    ]),
  ];
}
