// Paid runs of the Sound section, the person's and the agents'. The main process prices and judges each.
import { messageOf } from '../../shared/errors.ts';
import type { RunOptions } from '../../shared/media/runs.ts';
import type { SoundRunResult } from '../../shared/media/sound.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaState } from '../media/media-state.ts';
import { reloadOthers } from '../media/media-view.ts';
import { mediaAwaitCard } from '../media-kit/job-intake.ts';
import { mediaJobNote } from '../media-kit/job-notes.ts';
import { mediaMenuClose } from '../media-kit/menu.ts';
import { mediaNoteSpend } from '../media-kit/money.ts';
import { mediaListenProgress, mediaRunId } from '../media-kit/progress.ts';
import { overReload } from '../media-kit/runs-over-reload.ts';
import { mediaFailed, mediaTriesAgain, mediaWarn } from '../media-kit/warn.ts';
import { projectBaseName } from '../state/projects.ts';
import { studioLive } from '../studio/studio-state.ts';
import { soundJobLine, soundRunText } from './captions.ts';
import { type SoundHost, type SoundOrder, soundShowNew, soundTabOf, tell } from './sound-state.ts';

function showOutcome(host: SoundHost, job: SoundOrder, opts: RunOptions, answer: SoundRunResult): void {
  const { sound } = host;
  if (answer.ok) {
    // An agent may have ordered it while the person looked at another list, or types on the board.
    if (!sound.edit) sound.tab = soundTabOf(job.kind);
    soundShowNew(sound, answer.file);
    if (job.kind === 'song') sound.batch = (answer.files.length > 1 && answer.meta?.batch) || '';
    if (job.kind === 'song' && answer.error)
      mediaWarn(
        host.studio,
        `${t('mstudio.partly', { n: answer.files.length, m: job.variants })} ${answer.error}`,
      );
    if (job.kind !== 'song' && answer.error) mediaWarn(host.studio, answer.error);
    else if (job.kind === 'stems') tell(host, t('msound.stemsDone'));
  } else if (answer.needConfirm)
    sound.confirm = { job, quote: answer.quote, opts: { ...opts, permit: answer.permit } };
  else if (!answer.stopped && !answer.taken) mediaFailed(host.studio, soundJobLine(job), answer.error);
}

/** The list and the cards lie below the board, where the sheet may have to scroll to them. */
export const reveal = ({ studio }: SoundHost, selector: string): void =>
  studio.sheet.querySelector(selector)?.scrollIntoView({ block: 'nearest' });

export async function soundRun(
  host: SoundHost,
  job: SoundOrder,
  opts: RunOptions = {},
  id = mediaRunId('s'),
): Promise<void> {
  const { studio, sound } = host;
  if (!opts.jobPath) {
    mediaMenuClose(studio);
    mediaTriesAgain(studio, soundJobLine(job));
  }
  sound.running.set(id, { job, sec: 0, stage: 'make' });
  sound.confirm = null;
  // Neither an agent's job nor one of speech takes away what the person is typing for a song.
  const isOwn = !opts.jobPath && 'song' in job && job.song === projectBaseName(sound.cur ?? '');
  const { cur, edit } = isOwn ? sound : { cur: null, edit: null };
  const words = edit && `${cur} ${edit.mode}`;
  if (words) {
    sound.edit = null;
    sound.typed.delete(words);
  }
  host.paintMain();
  reloadOthers(studio);
  if (!opts.jobPath) reveal(host, '.snd-row.is-pending');
  const unlisten = mediaListenProgress(
    sundrel().onSoundProgress,
    new Map([[id, studio]]),
    () => sound,
    soundRunText,
  );
  const answer = await overReload({ id, section: 'sound', studio: studio.folder, job, options: opts }, () =>
    sundrel().soundRun(id, studio.folder, job, opts),
  ).catch((error): SoundRunResult => ({ ok: false, error: messageOf(error) }));
  unlisten();
  sound.running.delete(id);
  mediaJobNote(studio, opts, answer);
  if (!answer.ok) mediaAwaitCard(sound, opts, answer);
  reloadOthers(studio);
  // Its words are wanted again, unless newer ones were typed.
  if (!answer.ok && words && !sound.typed.get(words)) sound.typed.set(words, edit.lyrics);
  if (!studioLive(studio)) {
    if (answer.ok ? answer.error : !answer.needConfirm) showOutcome(host, job, opts, answer);
    return;
  }
  if (!answer.ok && sound.cur === cur) sound.edit ??= edit;
  mediaState(studio).spend = mediaNoteSpend(answer.spend) ?? mediaState(studio).spend;
  showOutcome(host, job, opts, answer);
  await host.reload();
  if (!answer.ok && answer.needConfirm) reveal(host, '.snd-cards .job');
}
