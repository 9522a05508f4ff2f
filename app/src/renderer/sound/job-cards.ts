// What waits for the person's word: a price above the threshold, and the jobs that agents wrote.
import type { MediaJobCard } from '../../shared/media/runs.ts';
import type { SoundJob } from '../../shared/media/sound.ts';
import { ask } from '../base/ask.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaAiCard, mediaCard } from '../media-kit/cards.ts';
import { mediaTakeJobs } from '../media-kit/job-intake.ts';
import { soundJobLine } from './captions.ts';
import { sfxForm, songForm, speechForm } from './forms.ts';
import { reveal, soundRun } from './sound-runs.ts';
import { type SoundHost, soundChanged, soundPickCur, tell } from './sound-state.ts';

type Entry = MediaJobCard<SoundJob>;

/** The agent only filled in a form. A song keeps the melody that the person chose. */
function applyDraft(H: SoundHost, { job, path }: Entry): void {
  const { snd } = H;
  if (job.kind === 'speech' || job.kind === 'sfx') {
    Object.assign(snd[job.kind], job.kind === 'speech' ? speechForm(job) : sfxForm(job));
    Object.assign(snd, { tab: job.kind, vtab: job.kind });
  } else {
    Object.assign(snd.draft, songForm({ ...job, ref: snd.draft.ref }));
    Object.assign(snd.open, { lyrics: true, style: true });
    Object.assign(snd, { tab: 'songs', lyricsEdit: false });
  }
  soundPickCur(snd);
  soundChanged(H);
  void ask(() => sundrel().soundJobMark(H.S.studio, path, 'applied'));
  tell(H, t('msound.draftApplied'));
}

/** Takes each job file in once, and paints the middle. */
export function soundCheckJobs(H: SoundHost, listed: readonly Entry[]): void {
  const waited = new Set(H.snd.jobs.map(({ path }) => path));
  for (const entry of mediaTakeJobs(H.snd, listed, ({ job }) => job?.draft))
    if (entry.job.draft) applyDraft(H, entry);
    else void soundRun(H, entry.job, { jobPath: entry.path });
  H.paintMain();
  const isTyping = H.S.sheet.querySelector(':is(textarea, input):focus') !== null;
  if (!isTyping && H.snd.jobs.some(({ path }) => !waited.has(path))) reveal(H, '.snd-cards .job:last-child');
}

function jobCard(H: SoundHost, entry: Entry): HTMLElement {
  const { path, retry } = entry;
  const remove = () => Object.assign(H.snd, { jobs: H.snd.jobs.filter((other) => other.path !== path) });
  return mediaAiCard(
    t(retry ? 'mstudio.retryTitle' : 'msound.aiJob'),
    entry,
    entry.job ? soundJobLine(entry.job) : '',
    async () => {
      await ask(() => sundrel().soundJobMark(H.S.studio, path, 'canceled'));
      remove();
      H.paintMain();
    },
    () => {
      remove();
      return soundRun(H, entry.job, { jobPath: path, permit: entry.permit });
    },
    H.paintMain,
  );
}

export function soundCards(H: SoundHost): HTMLElement | null {
  const { confirm, jobs } = H.snd;
  const cards = jobs.map((entry) => jobCard(H, entry));
  if (confirm) {
    const cancel = () => {
      H.snd.confirm = null;
      H.paintMain();
    };
    const run = () => soundRun(H, confirm.job, confirm.opts);
    cards.unshift(
      mediaCard(t('mstudio.confirm.title'), soundJobLine(confirm.job), confirm.quote, cancel, run),
    );
  }
  return cards.length > 0 ? el('div', 'snd-cards', ...cards) : null;
}
