// The order of a project's documentation: marks in the tree, a badge, a notice for remarks and a window for errors.
import type { DocsStatus, DocsStatusEntry } from '../../shared/channels/docs.ts';
import { named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss } from '../base/toast.ts';
import { pageSize } from '../base/win-dots.ts';
import { normalPath, paintTreeRows } from './file-tree.ts';
import { type FloatingWindow, openFloatingWindow, place } from './floating-window.ts';
import { projectItems } from './project-availability.ts';

const RECOMPUTE_MS = 500;
const NOTICE_MS = 30_000;
const ALERT_WIDTH = 420;

type Findings = readonly DocsStatusEntry[];

/**
 * Only path and reason count, in the order of the answer: the same findings in another order are
 * taken for new ones.
 */
const signatureOf = (findings: Findings) =>
  JSON.stringify(findings.map(({ path, reason }) => [path, reason]));

/** The same remarks never raise it twice in a row. */
function createNotice(): (remarks: Findings) => void {
  let shown = '';
  return (remarks) => {
    const n = remarks.length;
    if (n > 0 && signatureOf(remarks) !== shown)
      flashDismiss(t('docs.noticeSummary', { n, word: tp('docs.remarks', n) }), NOTICE_MS, t('docs.dismiss'));
    // Kept also when there are no remarks. The signature is then `[]`, so remarks that went and
    // came back are told again.
    shown = signatureOf(remarks);
  };
}

/** Only its red dot closes it, and then it stays closed until the errors are others. */
function createAlert(): (errors: Findings) => void {
  let alert: FloatingWindow | undefined;
  let shown = '';

  // Used by the red dot and by an answer without errors. Unless `alert` is emptied here, `alert
  // ??= open()` would go on filling a window that is no longer on the page.
  function close(): void {
    alert?.remove();
    alert = undefined;
  }

  function open(): FloatingWindow {
    const made = openFloatingWindow(t('docs.errorTitle'), 'docs-alert', { close });
    named(made.head.querySelector('button') ?? made.head, t('docs.close'));
    // At the right edge, but never less than 12 from the left: a page 1280 wide gives 1280 - 420 -
    // 28 = 832, and one 400 wide would give -48, so 12.
    place(made.win, { left: Math.max(12, pageSize().w - ALERT_WIDTH - 28), top: 72, width: ALERT_WIDTH });
    return made;
  }

  return (errors) => {
    // Compared before `shown` is overwritten in the next line; the other way round every answer
    // would look the same as the last.
    const isSame = signatureOf(errors) === shown;
    shown = signatureOf(errors);
    if (errors.length === 0) return close();
    // With the same errors a window that is open comes forward, and one that was closed stays
    // closed, since `alert` is then undefined.
    if (isSame) return alert?.raise();
    // Other errors go into the window that is open, which stays where it was moved to; a new one
    // is made only after a close.
    alert ??= open();
    alert.raise();
    const items = errors.map(({ path, reason }) =>
      el('div', 'docs-alert-item', el('div', 'docs-alert-path', path), el('div', '', reason)),
    );
    alert.body.replaceChildren(el('p', 'docs-alert-hint', t('docs.errorHint')), ...items);
  };
}

export function createDocsStatus() {
  const updateNotice = createNotice();
  const updateAlert = createAlert();
  const worstOf = new Map<string, DocsStatusEntry>();
  let root = '';
  let findings: Findings = [];
  let isPending = false;

  // Registers the painter for rows still to come. The function it returns paints those already
  // there, and has to be called after each change of `worstOf`.
  const paintRows = paintTreeRows((row) => {
    const finding = worstOf.get(normalPath(row.dataset.dpath));
    // A row that has no finding and never had one keeps the title others gave it. One that had a
    // finding is emptied once, and its empty `docs` lets it pass here from then on.
    if (!finding && !row.dataset.docs) return;
    row.dataset.docs = finding?.level ?? '';
    row.title = finding?.reason ?? '';
  });

  function paintBadges(): void {
    for (const item of projectItems()) {
      const own = normalPath(item.dataset.path) === root ? findings : [];
      const level = own.some((finding) => finding.level === 'error') ? 'error' : 'warn';
      Object.assign(item.querySelector('.proj-docs') ?? {}, {
        className: own.length > 0 ? `proj-docs ${level}` : 'proj-docs',
        textContent: own.length > 0 ? t('docs.projBadge', { n: own.length }) : '',
        title: own.map(({ path, reason }) => `${path} — ${reason}`).join('\n'),
      });
    }
  }

  function applyDocsStatus(answer: DocsStatus | undefined): void {
    const before = findings;
    root = normalPath(answer?.root);
    // A folder without a plan board doesn't keep this order at all.
    findings = root && answer?.entries.every(({ code }) => code !== 'plan-missing') ? answer.entries : [];
    // Nothing before and nothing now: there is no mark to draw or to take away.
    if (before.length + findings.length === 0) return;
    worstOf.clear();
    for (const finding of findings) {
      const path = normalPath(`${root}/${finding.path}`);
      const known = worstOf.get(path);
      // An error replaces a remark at the same path. Among findings of one level the first stays.
      if (!known || (known.level === 'warn' && finding.level === 'error')) worstOf.set(path, finding);
    }
    paintRows();
    paintBadges();
    updateNotice(findings.filter(({ level }) => level === 'warn'));
    updateAlert(findings.filter(({ level }) => level === 'error'));
  }

  /** After every change of the projects or their files. A burst of changes costs one check. */
  function scheduleDocsRecompute(): void {
    // At once, with the findings already known, since project rows drawn anew have empty badges
    // until the next answer.
    paintBadges();
    if (isPending) return;
    isPending = true;
    setTimeout(async () => {
      // Lifted before the answer is awaited, so a change during the check plans another one
      // instead of being lost.
      isPending = false;
      // A check that fails gives undefined, which clears the marks and closes the window just as
      // an answer without findings does.
      applyDocsStatus(
        await sundrel()
          ?.docsStatus?.()
          .catch(() => undefined),
      );
    }, RECOMPUTE_MS);
  }

  return { applyDocsStatus, scheduleDocsRecompute };
}
