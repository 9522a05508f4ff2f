// The settings and the price of an AI edit of a finished video.
import type { VideoFile } from '../../shared/montage/record.ts';
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaMoney } from '../media-kit/money.ts';
import { lengthTime } from '../media-kit/sound-wav.ts';
import { soundArea, soundSeg } from '../media-kit/widgets.ts';
import { binActs, binButton, binHint, binLine, seconds } from './properties/rows.ts';
import { videoRun } from './runs/run.ts';
import { typedWords } from './source-clip.ts';
import type { OpenEdit, VideoHost } from './video-state.ts';

/**
 * Builds the form of one open edit and asks for its price each time it is built. Settings change
 * `edit` in place and repaint the main view, which makes a new form with a new quote. Typed words
 * repaint nothing: they go into `edit` and into `typedWords`, from which a reopened form gets them
 * back. The start button stays disabled until the quote has come.
 */
const VIDEO_DUB_TOP = ['en', 'ru', 'es', 'de', 'fr', 'tr', 'zh', 'ar'];
/** A clip may show a few seconds of a long video, and these are made and paid for the whole of it. */
const FOR_ALL = ['subs', 'dub', 'upscale', 'sound'];
/**
 * Compared strictly: a video of exactly 60 seconds gets no notice.
 */
const LONG_SEC = 60;
const WITH_WORDS = ['extend', 'restyle', 'sound'];

function settings(host: VideoHost, edit: OpenEdit): HTMLElement | '' {
  // The type parameter ties the values and the label to the field, so a row can't offer a value
  // that its field doesn't hold.
  const row = <Field extends keyof OpenEdit>(
    key: string,
    field: Field,
    values: readonly OpenEdit[Field][],
    label: (value: OpenEdit[Field]) => string,
  ) =>
    binLine(
      key,
      soundSeg(values, edit[field], label, (value) => {
        edit[field] = value;
        host.videoPaintMain();
      }),
    );
  // Until the catalogue is there, 5 seconds is the only length offered.
  if (edit.kind === 'extend')
    return row('mvideo.length', 'duration', host.film.cat?.edits.extend.durations ?? [5], seconds);
  // Only the label is changed, to "4K"; the stored value stays "4k".
  if (edit.kind === 'upscale')
    return row('mvideo.quality', 'target', ['1080p', '4k'], (size) => size.replace('k', 'K'));
  if (edit.kind === 'dub') return row('mvideo.lang', 'lang', VIDEO_DUB_TOP, (lang) => lang.toUpperCase());
  return edit.kind === 'restyle' ? binHint(t('mvideo.restyleNote')) : '';
}

export function videoEditForm(host: VideoHost, item: VideoFile, edit: OpenEdit): HTMLElement {
  const { film } = host;
  const { kind } = edit;
  // A function and not a value, so that a press sends the words and settings as they are then.
  const job = () => ({ ...edit, video: item.name });
  const go = button('btn small primary', () => videoRun(host, job()), t('mvideo.edit.go', { price: '…' }));
  const hint = el('span', '', t(`mvideo.actHint.${kind}`));
  const length = item.meta?.duration ?? 0;
  let isPriced = false;
  // Three things can hold the button back: no valid quote, no key, or a restyle without words. The
  // other kinds may start with an empty prompt.
  const check = () => {
    go.disabled = !isPriced || !film.key || (kind === 'restyle' && !edit.prompt.trim());
  };
  // Disables the button at once, before the quote is under way.
  check();
  // The price doesn't depend on the words, but a restyle without any is not quoted.
  void ask(() => sundrel().videoQuote(film.studio, { ...job(), prompt: '.' })).then((quote) => {
    isPriced = quote.ok;
    go.textContent = t('mvideo.edit.go', { price: quote.ok ? mediaMoney(quote.total) : '—' });
    // One message at a time: a failed quote goes before a missing key, and both replace the hint.
    // The notice about the whole length is added to it instead, for example at 95 seconds of
    // dubbing that isn't free.
    if (!quote.ok) hint.replaceChildren(quote.error);
    else if (!film.key) hint.replaceChildren(t('mstudio.start.noKey'));
    else if (quote.total > 0 && length > LONG_SEC && FOR_ALL.includes(kind))
      hint.append(`. ${t('mvideo.edit.forAll', { length: lengthTime(length) })}`);
    check();
  });
  const words = `${item.path} ${kind}`;
  const onInput = (prompt: string) => {
    edit.prompt = prompt;
    typedWords.set(words, prompt);
    check();
  };
  // Cancel forgets the typed words, whereas closing the form by its edit button keeps them for the
  // next opening.
  const cancel = binButton('mvideo.edit.cancel', () => {
    typedWords.delete(words);
    film.edit = null;
    host.videoPaintMain();
  });
  cancel.classList.add('quiet');
  return el(
    'div',
    'vid-edit',
    el('div', 'job-text', el('b', '', t(`mvideo.edit.${kind}`)), hint),
    WITH_WORDS.includes(kind) ? soundArea(edit.prompt, 2, t(`mvideo.editPh.${kind}`), onInput) : '',
    binActs(settings(host, edit), el('span', 'spacer'), cancel, go),
  );
}
