// The description of the clip, with its improvement by a model and the camera hints.
import { button, firstPress, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { soundArea } from '../../media-kit/widgets.ts';
import { binActs, say } from '../properties/rows.ts';
import { type VideoHost, videoParts } from '../video-state.ts';
import { setDraft } from './draft.ts';
import { videoPaintGo } from './go-button.ts';

/**
 * Builds the text area, the improve button and the camera chips around `draft.prompt`. Typing and
 * chips go through `store`, which writes the draft, saves it and repaints only the create button,
 * so the area isn't rebuilt under the cursor. The improvement by a model goes through `setDraft`
 * instead, which repaints the whole panel and so shows the new text.
 */
const PROMPT_MAX = 2500;
/** What each chip adds: the words that video models know, in whatever language the chip is shown. */
const VIDEO_CAMS = {
  dolly: 'slow dolly in',
  orbit: 'camera orbits around the subject',
  handheld: 'handheld camera',
  drone: 'aerial drone shot',
  closeup: 'close-up',
  slowmo: 'slow motion',
  timelapse: 'time-lapse',
  static: 'static locked-off shot',
};
const PLACEHOLDERS = { text: 'mvideo.promptPh', photo: 'mvideo.promptPhotoPh', talk: 'mvideo.promptTalkPh' };

async function videoPromptAi(host: VideoHost): Promise<void> {
  const { film } = host;
  const { from, prompt } = film.draft;
  // Set before the repaint, so that the improve button is drawn disabled and a second request
  // can't be started from it.
  film.promptBusy = true;
  host.videoPaintPanel();
  // The lead sentence goes to the model only; the draft keeps the person's own words.
  const question = (from === 'photo' ? 'Start from this photo. ' : '') + prompt.trim();
  // A rejected call becomes null, so that the lines below still run and the busy mark is taken
  // off.
  const answer = await sundrel()
    .cleanText(question, 'video')
    .catch(() => null);
  // Cleared ahead of the `live` check, or a view closed meanwhile would leave the film marked
  // busy.
  film.promptBusy = false;
  if (!host.live()) return;
  // An answer that is empty after trimming counts as a failure, and the old prompt stays.
  const text = answer?.ok ? answer.text.trim().slice(0, PROMPT_MAX) : '';
  const reason = answer && !answer.ok && answer.error ? `: ${answer.error}` : '.';
  if (!text) say(host, t('improve.failed') + reason);
  // Words that were typed meanwhile are not thrown away.
  setDraft(host, text && film.draft.prompt === prompt ? { prompt: text } : {});
}

export function videoPromptBody(host: VideoHost): HTMLElement {
  const { film } = host;
  const improve = named(
    button('btn small', () => videoPromptAi(host), '✦'),
    t('mvideo.promptAi'),
  );
  Object.assign(improve, {
    disabled: film.promptBusy || !film.draft.prompt.trim(),
    ariaBusy: String(film.promptBusy),
  });
  const store = (prompt: string) => {
    film.draft.prompt = prompt;
    // Nothing redraws this button while typing, so its state is kept up by hand.
    improve.disabled = film.promptBusy || !prompt.trim();
    host.videoSavePrefs();
    const go = videoParts(host)?.lib.querySelector<HTMLButtonElement>('.vid-go');
    if (go) void videoPaintGo(host, go);
  };
  const area = soundArea(film.draft.prompt, 5, t(PLACEHOLDERS[film.draft.from]), store);
  area.maxLength = PROMPT_MAX;
  // A talk gets no camera chips.
  const chips = Object.entries(film.draft.from === 'talk' ? {} : VIDEO_CAMS).map(([name, words]) => {
    const add = () => {
      // Trailing commas, stops and spaces go first: "A cat. " with the drone chip becomes "A cat,
      // aerial drone shot". An empty prompt gives the bare words, without a comma. The cut is
      // needed because `maxLength` doesn't hold for values set by code.
      area.value = [area.value.replace(/[,.\s]+$/, ''), words]
        .filter(Boolean)
        .join(', ')
        .slice(0, PROMPT_MAX);
      // Setting `value` from code fires no input event, so the draft has to be told here.
      store(area.value);
    };
    return Object.assign(button('btn small', firstPress(add), t(`mvideo.cam.${name}`)), { title: words });
  });
  return el('div', '', area, binActs(improve, ...chips));
}
