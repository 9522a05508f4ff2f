// What waits for the person's word: a price above the threshold, and the jobs that agents wrote.
import type { MediaJobCard } from '../../shared/media/runs.ts';
import type { SoundJob } from '../../shared/media/sound.ts';
import { ask } from '../base/ask.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaAiCard, mediaCard } from '../media-kit/cards.ts';
import { mediaTakeJobs } from '../media-kit/job-intake.ts';
import { leftRuns } from '../media-kit/runs-over-reload.ts';
import { soundJobLine } from './captions.ts';
import { sfxForm, songForm, speechForm } from './forms.ts';
import { reveal, soundRun } from './sound-runs.ts';
import { type SoundHost, type SoundOrder, soundChanged, soundPickCur, tell } from './sound-state.ts';

type Entry = MediaJobCard<SoundJob>;

/** The agent only filled in a form. A song keeps the melody that the person chose. */
function applyDraft(host: SoundHost, { job, path }: Entry): void {
  // The form functions return every field of their form, so `Object.assign` leaves nothing of the
  // former text behind, and whoever holds the form object sees the new values.
  const { sound } = host;
  if (job.kind === 'speech' || job.kind === 'sfx') {
    Object.assign(sound[job.kind], job.kind === 'speech' ? speechForm(job) : sfxForm(job));
    Object.assign(sound, { tab: job.kind, vtab: job.kind });
  } else {
    // `ref` comes after the spread, so the person's melody wins over one that the job names.
    Object.assign(sound.draft, songForm({ ...job, ref: sound.draft.ref }));
    Object.assign(sound.open, { lyrics: true, style: true });
    Object.assign(sound, { tab: 'songs', lyricsEdit: false });
  }
  soundPickCur(sound);
  soundChanged(host);
  // Not awaited: the form is filled and the message shown without waiting for the main process to
  // note it.
  void ask(() => sundrel().soundJobMark(host.studio.folder, path, 'applied'));
  tell(host, t('msound.draftApplied'));
}

/** Takes each job file in once, and paints the middle. */
export function soundCheckJobs(host: SoundHost, listed: readonly Entry[]): void {
  // Runs left from before a reload are taken up first, under the id that they already had.
  for (const { id, job, options } of leftRuns('sound', host.studio.folder))
    void soundRun(host, job as SoundOrder, options, id);
  // Noted before the intake, because the last step compares against it to tell a new card from one
  // that was there already.
  const waited = new Set(host.sound.jobs.map(({ path }) => path));
  // A draft only fills its form, and any other entry returned here starts at once. The file's path
  // goes along as `jobPath`, which ties the run to its job file.
  for (const entry of mediaTakeJobs(host.sound, listed, ({ job }) => job?.draft))
    if (entry.job.draft) applyDraft(host, entry);
    else void soundRun(host, entry.job, { jobPath: entry.path });
  host.paintMain();
  // While a field in the sheet has the focus, a new card is painted but not revealed, so the
  // person's typing isn't disturbed.
  const isTyping = host.studio.sheet.querySelector(':is(textarea, input):focus') !== null;
  if (!isTyping && host.sound.jobs.some(({ path }) => !waited.has(path)))
    reveal(host, '.snd-cards .job:last-child');
}

/**
 * `remove` filters the list as it is at the press, not as it was when the card was made, so cards
 * that came or went meanwhile are respected. An entry may lack its job; its line is then empty.
 */
function jobCard(host: SoundHost, entry: Entry): HTMLElement {
  const { path, retry } = entry;
  const remove = () =>
    Object.assign(host.sound, { jobs: host.sound.jobs.filter((other) => other.path !== path) });
  return mediaAiCard(
    t(retry ? 'mstudio.retryTitle' : 'msound.aiJob'),
    entry,
    entry.job ? soundJobLine(entry.job) : '',
    async () => {
      // The card goes only after the main process has answered, whereas a start takes it away
      // first and then hands the entry's `permit` to `soundRun`.
      await ask(() => sundrel().soundJobMark(host.studio.folder, path, 'canceled'));
      remove();
      host.paintMain();
    },
    () => {
      remove();
      return soundRun(host, entry.job, { jobPath: path, permit: entry.permit });
    },
    host.paintMain,
  );
}

/**
 * Null when nothing waits, so that no empty box is painted. The question about a price goes before
 * the agents' jobs.
 */
export function soundCards(host: SoundHost): HTMLElement | null {
  const { confirm, jobs } = host.sound;
  const cards = jobs.map((entry) => jobCard(host, entry));
  if (confirm) {
    const cancel = () => {
      host.sound.confirm = null;
      host.paintMain();
    };
    // Starts the same job with the options it was first asked for, not with what the form holds by
    // now.
    const run = () => soundRun(host, confirm.job, confirm.opts);
    cards.unshift(
      mediaCard(t('mstudio.confirm.title'), soundJobLine(confirm.job), confirm.quote, cancel, run),
    );
  }
  return cards.length > 0 ? el('div', 'snd-cards', ...cards) : null;
}
