// The create button, which names the price that the main process quoted.
import { videoDraftJob, videoScenePlan } from '../../../shared/video/video-orders.ts';
import { ask } from '../../base/ask.ts';
import { button } from '../../base/buttons.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { videoRun } from '../runs/run.ts';
import { videoScenes } from '../runs/scenes.ts';
import type { VideoHost } from '../video-state.ts';

/** The job that each button asked a price for last. */
const asked = new WeakMap<HTMLElement, object>();

/**
 * Paints the button twice: at once with "…" for the price, then with the quote. It may be called
 * again for the same button while a quote is under way.
 */
export async function videoPaintGo({ film }: VideoHost, go: HTMLButtonElement): Promise<void> {
  const { draft } = film;
  const plan = videoScenePlan(film);
  const job = videoDraftJob(film);
  // All three checks are worked out, and `draft.from` picks the one that counts; false means
  // nothing is missing.
  const missing = {
    talk: !(draft.image && draft.song) && 'mvideo.talk.need',
    photo: !draft.image && 'mvideo.needPhoto',
    text: !draft.prompt.trim() && 'mvideo.needPrompt',
  }[draft.from];
  const show = (textContent: string, title = '', disabled = true) =>
    void Object.assign(go, { textContent, title, disabled });
  // Has to come before the return below, so that a quote still under way for an older draft can't
  // overwrite the "missing" text.
  asked.set(go, job);
  if (missing) return show(t('mvideo.createBare'), t(missing));
  show(t('mvideo.create', { price: '…' }));
  const quote = await ask(() => sundrel().videoQuote(film.studio, job));
  // A later call has put its own job in the map, and this answer is out of date.
  if (asked.get(go) !== job) return;
  // The quote is for one scene: 0.5 with a plan of 3 scenes shows 1.5.
  const price = quote.ok ? mediaMoney(quote.total * (plan?.n ?? 1)) : '—';
  const hint = !film.key ? t('mstudio.start.noKey') : quote.ok ? '' : quote.error;
  const isBusy = film.running.size > 0 || film.scenesBusy;
  show(t(plan ? 'mvideo.createScenes' : 'mvideo.create', { n: plan?.n, price }), hint, !!hint || isBusy);
}

export function videoGoButton(host: VideoHost): HTMLButtonElement {
  const create = () =>
    videoScenePlan(host.film) ? videoScenes(host) : videoRun(host, videoDraftJob(host.film));
  // The second click of a double click has a `detail` of 2 and is ignored, so one job isn't
  // ordered twice. A key press has 0 and passes.
  const go = button('btn primary vid-go', ({ detail }) => detail < 2 && create());
  void videoPaintGo(host, go);
  return go;
}
