// What the guards have to say about files, painted on the tree. A folder takes the worst colour found below it.
import type { TreeMark } from '../../shared/channels/tree-marks.ts';
import { button, named } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';
import { projectBaseName } from '../state/projects.ts';
import { normalPath, paintTreeRows } from './file-tree.ts';

function treeMarkLine({ kind, level, words, measure, line, otherPath, otherLine }: TreeMark): string {
  // This kind has no second place to name, so it leaves before the paths are looked at.
  if (kind === 'SPLIT') return t('files.mark.split', { words: words ?? '?', measure: measure ?? '?' });
  const place = projectBaseName(otherPath ?? '');
  return t(`files.mark.${level}`, { line: line || '?', place, otherLine: otherLine || '?' });
}

function openSecondPlace({ otherPath, otherLine }: TreeMark, row: HTMLElement): void {
  if (!otherPath) return;
  const entry = { path: otherPath, name: projectBaseName(otherPath), dir: false };
  void calls.openFileViewer(entry, row, otherLine ?? undefined);
}

/** Answers the function that takes the whole current list of marks. */
export function createTreeMarks(): (marks: readonly TreeMark[]) => void {
  // Holds the marks of the files themselves, while `levelOf` also has the folders above them. So a
  // folder gets a colour but no button.
  const marksOf = new Map<string, TreeMark[]>();
  const levelOf = new Map<string, TreeMark['level']>();

  const repaint = paintTreeRows((row) => {
    const path = normalPath(row.dataset.dpath);
    for (const level of ['red', 'yellow']) row.classList.toggle(`mark-${level}`, levelOf.get(path) === level);
    // A row may be painted many times, and the old button would otherwise stay beside the new one.
    row.querySelector('.tree-mark')?.remove();
    const marks = marksOf.get(path) ?? [];
    const [first] = marks;
    if (!first) return;
    const open = (event: Event) => {
      event.stopPropagation();
      // The button's title lists all marks of the file, one to a line, but a click leads to the
      // place of the first.
      openSecondPlace(first, row);
    };
    row.append(
      named(
        button('row-btn tree-mark', open, el('span', 'for-readers', '⧉'), icon('copy')),
        marks.map(treeMarkLine).join('\n'),
      ),
    );
  });

  function add(mark: TreeMark): void {
    let path = normalPath(mark.path);
    marksOf.set(path, [...(marksOf.get(path) ?? []), mark]);
    // Climbs from the file to the folders above it. For `/p/src/a.ts` it sets `/p/src/a.ts` and
    // `/p/src`, and stops at `/p`, which has no slash after its first character.
    do {
      // Red stays once it is set, so the order in which the marks arrive doesn't matter.
      if (levelOf.get(path) !== 'red') levelOf.set(path, mark.level);
      path = path.slice(0, Math.max(0, path.lastIndexOf('/')));
    } while (path.includes('/', 1));
  }

  // The list replaces the former one, so an empty one clears the tree, as does anything that is no
  // array. Entries without a path or with another level are skipped.
  return (marks) => {
    marksOf.clear();
    levelOf.clear();
    for (const mark of Array.isArray(marks) ? marks : [])
      if (typeof mark?.path === 'string' && ['red', 'yellow'].includes(mark.level)) add(mark);
    repaint();
  };
}
