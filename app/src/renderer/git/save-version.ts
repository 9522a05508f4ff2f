import { ask } from '../base/ask.ts';
import { confirmDialog } from '../base/dialog.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { refreshGit, type VersionsTarget } from './git-state.ts';

/** A failure carries git's or a hook's own words, and stays long enough to be read. */
export const tellFailure = (key: string, err: string): void =>
  void flashDismiss(t(key, { err }), undefined, t('common.close'));

export async function saveVersion({ dir, name }: VersionsTarget, trigger: HTMLElement): Promise<void> {
  const status = await ask(() => sundrel().gitStatus(dir));
  if (!status.ok) return flashStatus(status.error);
  if (!status.isRepo) return flashStatus(t('versions.notRepo'));
  if (status.count === 0) return flashStatus(t('versions.nothingToSave'));
  const isAgreed = await confirmDialog({
    title: t('versions.saveVersion'),
    text: t('versions.saveConfirm', { project: name, count: status.count }),
    yes: t('common.save'),
    danger: false,
    trigger,
  });
  if (!isAgreed) return;
  const stamp = new Date().toLocaleString(uiLocale());
  const message = t('versions.commitMsg', { desc: t('versions.commitDefault'), stamp });
  flashStatus(t('common.saving'));
  const saved = await ask(() => sundrel().gitCommit(message, dir));
  if (!saved.ok) return tellFailure('versions.saveFailed', saved.error);
  await refreshGit();
  if (saved.note) flashDismiss(saved.note, undefined, t('common.close'));
  else flashStatus(t('versions.savedLocal'));
}
