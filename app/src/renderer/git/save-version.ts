import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { openDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { textArea } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { dropWarnings, flashDismiss, flashStatus, toastWhile } from '../base/toast.ts';
import type { UnsavedFile } from '../base/typed-files.ts';
import { projectBaseName } from '../state/projects.ts';
import { refreshGit, type VersionsTarget } from './git-state.ts';

/** A failure carries git's or a hook's own words, and stays long enough to be read. */
export const tellFailure = (key: string, err: string): void =>
  void flashDismiss(t(key, { err }), undefined, t('common.close'));

/** Once it has worked, the word that it had failed goes. */
export const forgetFailure = (key: string): void => dropWarnings(t(key, { err: '' }).trim());

const OWN_BRANCHES = ['main', 'master'];

/** What the person wrote for a version that a hook then refused, by its project. */
const refusedWords = new Map<string | null, string>();

/** Nothing when the person thinks better of it. */
function askForWords(text: string, before: string, trigger: HTMLElement): Promise<string | undefined> {
  return new Promise((resolve) => {
    let words: string | undefined;
    const save = () => {
      words = input.value.trim();
      dialog.close();
    };
    const { field, input } = textArea(t('versions.descLabel'), t('versions.descLabel'), 1);
    input.value = before;
    input.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      save();
    });
    const dialog = openDialog({
      title: t('versions.saveVersion'),
      className: 'confirm save-version',
      body: [el('p', '', text), field],
      foot: [
        button('btn', () => dialog.close(), t('common.cancel')),
        button('btn primary', save, t('common.save')),
      ],
      initialFocus: input,
      trigger,
      onClose: () => resolve(words),
    });
  });
}

/** Several lines are a finished message for the project's history. Git takes all above an empty line as its title. */
function messageFrom(words: string): string {
  if (words.includes('\n')) return words.replace(/\s*\n/, '\n\n');
  const stamp = new Date().toLocaleString(uiLocale());
  return t('versions.commitMsg', { desc: words || t('versions.commitDefault'), stamp });
}

/** `unsaved`: what could not be written into its file. A version would lack it, though it stands on the screen. */
export async function saveVersion(
  { dir, name }: VersionsTarget,
  trigger: HTMLElement,
  unsaved: readonly UnsavedFile[] = [],
): Promise<void> {
  const missing = unsaved.find(({ path }) => !dir || path.startsWith(`${dir}/`));
  if (missing)
    return tellFailure(
      'versions.saveFailed',
      t('versions.typedLeft', { file: projectBaseName(missing.path) }),
    );
  const status = await ask(() => sundrel().gitStatus(dir));
  if (!status.ok) return void flashDismiss(status.error, undefined, t('common.close'));
  if (!status.isRepo) return flashStatus(t('versions.notRepo'));
  const { count, inside, branch } = status;
  if (count === 0 && inside)
    return void flashDismiss(t('changes.inside', { folder: inside }), undefined, t('common.close'));
  if (count === 0) return flashStatus(t('versions.nothingToSave'));
  const question = t('versions.saveConfirm', { project: name, count });
  // Who has looked at somebody else's work may have forgotten to go back.
  const place = branch && !OWN_BRANCHES.includes(branch) ? ` ${t('versions.saveBranch', { branch })}` : '';
  const words = await askForWords(question + place, refusedWords.get(dir) ?? '', trigger);
  if (words === undefined) return;
  // A first version with much data takes its time.
  const saving = ask(() => sundrel().gitCommit(messageFrom(words), dir));
  const saved = await toastWhile(t('common.saving'), saving);
  refusedWords.set(dir, saved.ok ? '' : words);
  if (!saved.ok) return tellFailure('versions.saveFailed', saved.error);
  forgetFailure('versions.saveFailed');
  await refreshGit();
  if (saved.note) flashDismiss(saved.note, undefined, t('common.close'));
  else flashStatus(t('versions.savedLocal'));
}
