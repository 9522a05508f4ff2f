// Amber for what is changed and not saved: the project, its files, and the folders above them.
import type { ProjectGitState } from '../../shared/channels/git.ts';
import { t, tp } from '../base/i18n.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { isAtOrBelow, normalPath, paintTreeRows } from '../files/file-tree.ts';
import { projectItems } from '../files/project-availability.ts';
import { projectBaseName } from '../state/projects.ts';
import { openGitChangesModal } from './changes-window.ts';
import { versionsProjectName } from './git-state.ts';

const DAY_MS = 86_400_000;

/**
 * The order decides: a missing folder wins over an error, and an error over the count, so a
 * project whose status couldn't be read never looks unchanged.
 */
function badgeOf(entry?: ProjectGitState): [state: string, text: string, hint: string] {
  if (entry?.exists === false) return ['gone', '', t('files.projGone')];
  if (entry?.error) return ['error', '!', t('files.projStatusError')];
  if (!entry?.isRepo || entry.count === 0) return ['', '', ''];
  const n = entry.count;
  return ['changed', String(n), t('files.projChanges', { n, word: tp('changes.count', n) })];
}

/** The changed files, and every folder between them and the root. */
function changedUnder(root: string, paths: readonly string[]): Set<string> {
  const changed = new Set<string>();
  for (const relative of paths) {
    let path = normalPath(`${root}/${relative}`);
    // Climbs one folder at a time and stops at the root, which isn't added: '/a' with 'src/x.ts'
    // gives '/a/src/x.ts' and '/a/src'. The root must be normalized already, since the lengths are
    // compared.
    for (; path.length > root.length; path = path.slice(0, path.lastIndexOf('/'))) changed.add(path);
  }
  return changed;
}

export function createGitColouring() {
  let scanned: readonly ProjectGitState[] = [];
  /** The warnings of projects that stand half-way between two versions. */
  const halfBack = new Map<string, HTMLElement>();
  /** The longest root first: a project inside another has its own state. */
  let changes: { root: string; paths: Set<string> }[] = [];

  const paintRows = paintTreeRows((row) => {
    const path = normalPath(row.dataset.dpath);
    // The first match is the innermost project, thanks to the sort in apply. A project's own root
    // row is left to the project around it, if there is one.
    const own = changes.find(({ root }) => path !== root && isAtOrBelow(path, root));
    row.classList.toggle('changed', own?.paths.has(path) === true);
  });

  function paintProjects(): void {
    for (const item of projectItems()) {
      const badge = item.querySelector<HTMLElement>('.proj-git');
      const dir = item.dataset.path ?? '';
      const [state, textContent, title] = badgeOf(scanned.find((entry) => entry.dir === dir));
      // Done before the badge is looked for, so an item without one is still coloured.
      item.classList.toggle('changed', state === 'changed');
      if (!badge) continue;
      Object.assign(badge, { className: `proj-git ${state}`.trim(), textContent, title });
      // Assigned as a property, so repainting replaces the handler instead of adding another.
      badge.onclick = () => void openGitChangesModal({ dir, name: versionsProjectName(dir) }, badge);
    }
  }

  /** After a scan that failed the marks stay as they were. */
  function apply(fresh: readonly ProjectGitState[] | undefined): void {
    if (!fresh) return;
    for (const { dir, exists, isHalfBack } of fresh) {
      const before = scanned.find((entry) => entry.dir === dir);
      // A project not seen before counts as having existed, so one missing at the first scan is
      // told too. While it stays missing, later scans are silent.
      if (!exists && before?.exists !== false)
        flashStatus(t('files.projUnavailable', { name: projectBaseName(dir) }));
      if (!isHalfBack) halfBack.get(dir)?.remove();
      else if (!before?.isHalfBack) {
        // Shown only when the state begins, so a warning the person has closed doesn't return with
        // the next scan.
        const text = t('versions.halfBack', { name: versionsProjectName(dir) });
        halfBack.set(dir, flashDismiss(text, DAY_MS, t('common.close')));
      }
    }
    // Replaced only after the loop, which compares each project with its previous state.
    scanned = fresh;
    // A project without paths gets no entry, so its rows are matched against a project around it,
    // if any.
    changes = fresh
      .flatMap(({ dir, paths }) =>
        paths ? [{ root: normalPath(dir), paths: changedUnder(normalPath(dir), paths) }] : [],
      )
      .sort((a, b) => b.root.length - a.root.length);
    paintProjects();
    paintRows();
  }

  return { apply, paintProjects };
}
