// The two ways back: to the last saved version, or to an earlier one.
import type { VersionEntry, WayBack } from '../../shared/channels/git.ts';
import { gitLine } from '../../shared/git-line.ts';
import { fmtVerDate } from '../../shared/utils-text.ts';
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { confirmDialog, openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus, toastWhile } from '../base/toast.ts';
import { refreshGit, type VersionsTarget } from './git-state.ts';
import { forgetFailure, tellFailure } from './save-version.ts';

/**
 * What sets one way back apart from the other. wayButton treats both alike: it asks `question`,
 * calls `run` and takes its messages from `words`.
 */
interface Way {
  readonly question: string;
  /** Keys of the texts. */
  readonly words: { label: string; running: string; done: string; failed: string };
  run(): Promise<WayBack<{ note?: string; stashed?: true }>>;
}

/**
 * Throws away unsaved changes; RESTORE below goes back to an earlier version.
 */
const DISCARD = {
  label: 'verModal.revertBtn',
  running: 'verModal.reverting',
  done: 'verModal.reverted',
  failed: 'verModal.revertFailed',
};
const RESTORE = {
  label: 'verModal.restoreBtn',
  running: 'verModal.restoring',
  done: 'verModal.restoreDone',
  failed: 'verModal.restoreFailed',
};

/** A version saved here also names its date, in the person's own way of writing it. */
const STAMP = / — \d\d?[./]\d\d?[./]\d{4}, [\d:]+(\s[AP]M)?(?=[”»]|$)/;

const twoLines = (first: string, second: string) =>
  el('div', 'version-text', el('div', '', first), el('small', '', second));

export async function openVersionsModal({ dir, name }: VersionsTarget, trigger: HTMLElement): Promise<void> {
  const title = `${t('verModal.title')} — ${name}`;
  const dialog = openDialog({ title, className: 'versions-dialog', body: [t('verModal.loading')], trigger });
  // A `git stash pop` line for this project, handed to the done text for whoever wants the
  // put-aside changes back.
  const line = gitLine(dir ?? '.', 'stash', 'pop');
  // Shared by all the buttons of this dialog, so while one way back runs, a press on another does
  // nothing.
  let isBusy = false;

  function wayButton({ question, words, run }: Way): HTMLElement {
    const label = t(words.label);
    const control = button('btn small', go, label);
    async function go(): Promise<void> {
      // The busy check comes before the question, so a press during a run doesn't even ask.
      if (isBusy || !(await confirmDialog({ title: name, text: question, yes: label, trigger: control })))
        return;
      isBusy = true;
      const answer = await toastWhile(t(words.running), ask(run));
      isBusy = false;
      // Also after a refusal: a safety version may have been saved.
      void refreshGit();
      if (!answer.ok) return tellFailure(words.failed, answer.error);
      forgetFailure(words.failed);
      // A note from the main process takes the place of the usual done text.
      const said = answer.note ?? t(words.done, { line });
      // Whoever pressed by mistake needs the way back.
      if (answer.stashed || answer.besides)
        flashDismiss([said, answer.besides].filter(Boolean).join('\n'), undefined, t('common.close'));
      else flashStatus(said);
      // Reached only on success. After a failure the list stays open for another try.
      dialog.close();
    }
    return control;
  }

  // With nothing unsaved there is no button, only a text: all is saved, or the changes lie in the
  // folder that `inside` names. With n above 0 come the count and the button to discard.
  function unsavedBlock(n: number, inside?: string): Node[] {
    const all = inside ? t('changes.inside', { folder: inside }) : t('verModal.allSaved');
    if (n === 0) return [twoLines(t('verModal.noUnsaved'), all)];
    const run = () => sundrel().gitRevertUnsaved(dir);
    return [
      twoLines(t('verModal.unsavedCount', { n }), t('verModal.unsavedSub')),
      wayButton({ question: t('verModal.revertConfirm'), words: DISCARD, run }),
    ];
  }

  function versionRow(
    { hash, iso, subject: saved }: VersionEntry,
    place: number,
    repository?: string,
  ): HTMLElement {
    // A date that can't be formatted is shown as it came.
    const when = fmtVerDate(iso) || iso;
    // The date already stands on the second line, so it is cut from the subject. “Menu —
    // day.month.year, 14:05” becomes “Menu”: the pattern stops before a closing quote, which
    // stays.
    const subject = saved.replace(STAMP, '');
    // Set only when the log names a repository; the question then gets a second paragraph that
    // names that folder.
    const whole = repository ? `\n\n${t('verModal.restoreWhole', { folder: repository })}` : '';
    const question = t('verModal.restoreConfirm', { when, subject }) + whole;
    const end =
      place === 0
        ? el('span', 'version-current', t('verModal.current'))
        : wayButton({ question, words: RESTORE, run: () => sundrel().gitRestoreVersion(hash, dir) });
    return el('div', 'version-row', twoLines(subject, when), end);
  }

  // Both are asked at the same time, but they weigh differently: without the log there is nothing
  // to list, while a failed status only puts its error in the place of the unsaved block.
  const [log, status] = await Promise.all([
    ask(() => sundrel().gitLog(dir)),
    ask(() => sundrel().gitStatus(dir)),
  ]);
  const failure = (error: string) => el('div', 'field-error', `${t('verModal.loadFailed')}: ${error}`);
  if (!log.ok) return dialog.body.replaceChildren(failure(log.error));
  if (!log.isRepo) return dialog.body.replaceChildren(t('changes.noGit'));
  if (log.versions.length === 0) return dialog.body.replaceChildren(t('verModal.none'));
  // A failed status, or one without a repository, leaves an empty object, so `count` falls back to
  // 0 and `inside` to undefined.
  const { count = 0, inside } = status.ok && status.isRepo ? status : {};
  const unsaved = status.ok ? unsavedBlock(count, inside) : [failure(status.error)];
  dialog.body.replaceChildren(
    el('div', 'version-row versions-unsaved', ...unsaved),
    el('p', 'versions-hint', t('verModal.hint')),
    ...log.versions.map((version, place) => versionRow(version, place, log.repository)),
  );
}
