// Ratings of answers and the feedback form: both go into one journal, and the form to the account service too.
import { rmSync } from 'node:fs';
import { basename } from 'node:path';
import { FB_TEXT_MAX, type FeedbackSaved, feedbackBridge } from '../../../shared/channels/feedback.ts';
import type { Refusal } from '../../../shared/channels/files.ts';
import { headOf } from '../../../shared/utils-text.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { t, uiLocale } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { OpenDialogOptions } from '../../core/shell-types.ts';
import type { FeedbackEntry } from '../account/account-routes.ts';
import { removeQuietly } from '../files/durable.ts';
import { feedbackFormEntry, feedbackRatingEntry } from './feedback-entries.ts';
import { createJournal } from './feedback-journal.ts';
import {
  copyFeedbackShots,
  createStaging,
  FB_SHOT_EXT,
  resolveStagingShot,
  type Thumbnail,
} from './feedback-shots.ts';

/**
 * The version goes into each form, the documents folder is handed to the journal, and the desktop
 * is only where the picture dialog opens.
 */
interface FeedbackDeps {
  readonly app: { getVersion(): string; getPath(name: 'documents' | 'desktop'): string };
  /** Nothing when the person chose nothing. */
  choose(options: OpenDialogOptions): Promise<readonly string[] | undefined>;
  /**
   * Nothing when there is no picture to paste; `paste` then answers with a null shot.
   */
  readClipboardImage(): Promise<Buffer | undefined>;
  readonly thumbnail: Thumbnail;
  sendFeedback(entry: FeedbackEntry): Promise<{ readonly sent: boolean }>;
}

/**
 * An empty rating or form is no error: the answer is ok, but carries no path, since nothing was
 * written.
 */
const SKIPPED = { ok: true, skipped: true } as const;

/** Cut first: masking runs many patterns, and a window could send megabytes. */
const cut = (value: unknown) => headOf(textOf(value), FB_TEXT_MAX);
/**
 * The cut comes before the trim, so blanks at the front count towards the limit. Text of blanks
 * alone ends up empty, which is what `rate` and `submit` test for.
 */
const masked = (value: unknown) => redactSecrets(cut(value).trim());
const now = () => new Date().toLocaleString(uiLocale());

/**
 * Turns a throw or a rejection into a refusal with a readable reason, so the handlers below answer
 * instead of failing.
 */
async function orRefusal<Answer>(work: () => Answer | Promise<Answer>): Promise<Answer | Refusal> {
  try {
    // Without this `await` a rejected promise would leave the function past the `catch`.
    return await work();
  } catch (error) {
    return { ok: false, error: whyNotSaved(error) };
  }
}

export function createFeedback(deps: FeedbackDeps) {
  // The folder is given as a function, so it isn't asked for here, while the service is being
  // built.
  const journal = createJournal(() => deps.app.getPath('documents'));
  const staging = createStaging(deps.thumbnail);

  // Any rating but "up" or "down" counts as "none". A comment alone is still saved, and so is a
  // bare "up"; "none" without a comment is skipped, even when an excerpt came along.
  function rate(sent: unknown): FeedbackSaved {
    const { rating, comment: given, answerExcerpt } = recordOf(sent);
    const mark = rating === 'up' || rating === 'down' ? rating : 'none';
    const comment = masked(given);
    if (mark === 'none' && !comment) return SKIPPED;
    const entry = feedbackRatingEntry(mark, comment, redactSecrets(cut(answerExcerpt)), now());
    return { ok: true, path: journal.appendFeedbackEntry(entry) };
  }

  /** The staged pictures go only once the entry is on disk: after a failure the form is sent again with them. */
  function writeForm(kind: string, text: string, version: string, ids: unknown) {
    // The copies come first because the entry names them by their file names.
    const copied = copyFeedbackShots(ids, journal.feedbackShotsDirEnsured);
    const shots = copied.map(({ copy }) => basename(copy));
    try {
      const path = journal.appendFeedbackEntry(feedbackFormEntry(kind, text, now(), version, shots));
      for (const { staged } of copied) removeQuietly(staged);
      return { path, shots };
    } catch (error) {
      // The entry that would name these copies was not written, so they go. The staged ones stay,
      // and the error travels on, which keeps `submit` from sending.
      for (const { copy } of copied) removeQuietly(copy);
      throw error;
    }
  }

  // Text is required: a form with pictures alone is skipped before anything is copied. The journal
  // comes before the service, so a failed write sends nothing.
  async function submit(sent: unknown): Promise<FeedbackSaved> {
    const form = recordOf(sent);
    const kind = cut(form.kind);
    const text = masked(form.text);
    const version = deps.app.getVersion();
    if (!text) return SKIPPED;
    const written = writeForm(kind, text, version, form.shots);
    // The service gets the number of pictures, not their names or contents.
    const entry = { kind, text, version, shots: written.shots.length };
    // A rejected sending doesn't undo the saved entry: the answer stays ok, with `sent` false.
    const answer = await deps.sendFeedback(entry).catch(() => undefined);
    return { ok: true, ...written, sent: answer?.sent === true };
  }

  // A cancelled dialog is a success with an empty list.
  async function pick() {
    const paths = await deps.choose({
      properties: ['openFile', 'multiSelections'],
      defaultPath: deps.app.getPath('desktop'),
      filters: [{ name: t('main.files.imgFilter'), extensions: FB_SHOT_EXT.map((ext) => ext.slice(1)) }],
    });
    return { ok: true, shots: paths ? await staging.stageFiles(paths) : [] };
  }

  async function paste() {
    const png = await deps.readClipboardImage();
    const shot = png ? await staging.stageFeedbackShot(png, '.png', 'clipboard.png') : null;
    return { ok: true, shot } as const;
  }

  // An id that resolves to no path is answered with `removed: false`. `rmSync` has no `force`
  // here, so a file that is already gone throws, and `orRefusal` reports it.
  function remove(id: unknown) {
    const path = resolveStagingShot(id);
    if (path) rmSync(path);
    return { ok: true, removed: path !== undefined } as const;
  }

  function register(registry: Registry): void {
    // For picked pictures the empty list is spread first: a refusal still carries `shots`, and a
    // success overwrites it.
    serve(registry, feedbackBridge, {
      saveFeedback: (_event, entry) => orRefusal(() => rate(entry)),
      submitFeedback: (_event, form) => orRefusal(() => submit(form)),
      feedbackPickShots: async () => ({ shots: [], ...(await orRefusal(pick)) }),
      feedbackPasteShot: () => orRefusal(paste),
      feedbackRemoveShot: (_event, id) => orRefusal(() => remove(id)),
    });
  }

  return { register, feedbackFilePath: journal.feedbackFilePath };
}
