// The bar that comes with the red lines: cut the range out, put a clip in, ask the agent, render it alone.
import { cutInsertClip, cutReplaceRange, type PictureSource } from '../../shared/montage/extract.ts';
import { cutAudioKeys, cutAudioOf } from '../../shared/montage/lanes.ts';
import { cutAudioLen, cutLayout, cutLen, cutSrcAt, cutStart } from '../../shared/montage/layout.ts';
import { isRange } from '../../shared/montage/range.ts';
import type { TimeRange } from '../../shared/montage/record.ts';
import { cutSelect } from '../../shared/montage/selection.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { mediaMenu } from '../media-kit/menu.ts';
import { studioSend } from '../studio/own-chat.ts';
import { vtlRangeExtract } from './actions.ts';
import { videoAiWrite } from './agent.ts';
import { type Control, control, plain, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { VTL_ICON, withKey } from './icons.ts';
import { openMenu, pictureRows } from './menus.ts';
import { decimals, dotted, lengthText, oneLine, vtlAudioName } from './names.ts';
import { keyOf } from './shortcuts.ts';
import { repaint, say, settle, viewOf } from './view.ts';

/**
 * Draws the bar for `film.range` and runs what its buttons start. A single line offers only an
 * insert, while a range with a length can also be cut out, replaced, asked about or rendered.
 * Inserting and asking read `film.range` anew when the choice is made, since it can be cleared
 * while their menu is open. A question goes out together with a quote that lists what lies in the
 * range, and its draft is kept in the view until it is sent.
 */
const codes = ({ film }: TimelineHost, { a, b }: TimeRange) =>
  `${progCode(a, film.cut.fps)} – ${progCode(b, film.cut.fps)}`;

/** Puts a clip in at a single line, or in place of a range. */
function vtlInsert(host: TimelineHost, src: PictureSource, piece?: TimeRange): void {
  const { film } = host;
  const { range } = film;
  if (!range) return;
  const x = isRange(range)
    ? cutReplaceRange(film, src, range, piece)
    : cutInsertClip(film, src, range.a, piece);
  // When nothing was put in, the lines and the Source view stay as they are, so the person can
  // choose something else.
  if (x) {
    // With `source` off the play keys drive the film again, which now has at least this clip.
    Object.assign(film, { range: null, source: false });
    cutSelect(film, { track: 'v', id: x.id });
    host.progSeek(cutStart(film, x));
  }
  // `settle` gets the result in either case; the message needs both its consent and a clip.
  if (settle(host, x) && x) say(host, 'mvideo.io.inserted', { n: decimals(cutLen(film, x)) });
}

function vtlInsertMenu(host: TimelineHost, anchor: HTMLElement): void {
  const { srcIO, items } = host.film;
  // The marked part is offered only if the marks span a length and their video is still among the
  // items. It alone passes a piece to `vtlInsert`; the rows below pass none.
  const marked = isRange(srcIO) && items.find(({ path }) => path === srcIO?.path);
  openMenu(host, anchor, [
    !!srcIO &&
      !!marked && {
        label: t('mvideo.io.marked', { name: host.videoLabel(marked) }),
        sub: codes(host, srcIO),
        pick: () => vtlInsert(host, marked, srcIO),
      },
    ...pictureRows(host, ({ kind, name }) => vtlInsert(host, { name, image: kind === 'image' })),
  ]);
}

/** What lies in the range, for the agent to read beside the person's question. */
export function vtlRangeQuote(host: TimelineHost, { a, b }: TimeRange): string {
  const { film } = host;
  const { cut } = film;
  // Touching doesn't count as meeting. For a range from 5 to 8, an item from 2 to 5 is left out,
  // since 5 > 5 is false.
  const meets = (start: number, len: number) => start < b && start + len > a;
  const seconds = (from: number, to: number) => ({ from: from.toFixed(2), to: to.toFixed(2) });
  const clips = cutLayout(film).clips.flatMap(({ c, start, len }, index) => {
    if (!meets(start, len)) return [];
    const part = seconds(cutSrcAt(film, c, a - start), cutSrcAt(film, c, Math.min(len, b - start)));
    // The number counts all clips of the film, not just those in the range: the third clip is
    // called 3 even if the first two lie outside.
    return t(c.image ? 'mvideo.range.photo' : 'mvideo.range.clip', { n: index + 1, name: c.name, ...part });
  });
  const sounds = cutAudioKeys(cut).flatMap((key) =>
    cutAudioOf(cut, key).flatMap((x) => {
      const len = cutAudioLen(film, x);
      if (!meets(x.at, len)) return [];
      // Cuts the piece to the range and moves it into source seconds. A piece at 4 with `from` 2
      // and a length of 10, met by a range from 6 to 9, gives 2 + 2 = 4 to 2 + 5 = 7.
      const part = seconds(x.from + Math.max(0, a - x.at), x.from + Math.min(len, b - x.at));
      // Only A1 and A2 have words of their own; every other lane is called a sound.
      return t(`mvideo.range.${{ a1: 'voice', a2: 'music' }[key] ?? 'sound'}`, {
        name: vtlAudioName(host, x),
        ...part,
      });
    }),
  );
  // One line for each thing: the range itself, then clips, captions, sounds and the video folder.
  // Captions pass through `oneLine`, because a line break in one would look like a new entry.
  return [
    t('mvideo.range.quote', { a: progCode(a, cut.fps), b: progCode(b, cut.fps) }),
    ...clips,
    ...cut.texts
      .filter(({ at, dur }) => meets(at, dur))
      .map(({ text }) => t('mvideo.range.text', { text: oneLine(text) })),
    ...sounds,
    ...(film.dirs ? [t('mvideo.range.where', { dir: film.dirs.video })] : []),
  ].join('\n');
}

function vtlRangeAsk(host: TimelineHost, anchor: HTMLElement): void {
  const view = viewOf(host);
  mediaMenu(host.studio, anchor, (menu, close) => {
    const field = Object.assign(el('textarea', ''), { rows: 3, placeholder: t('mvideo.range.ph') });
    // Each input is stored in the view, so a question survives closing the menu and stands here
    // again at the next opening.
    field.value = view.question ?? '';
    field.addEventListener('input', () => Object.assign(view, { question: field.value }));
    const send = () => {
      const text = field.value.trim();
      const { range } = host.film;
      // With an empty text or no range left, nothing is sent and the menu stays open with what was
      // typed.
      if (!text || !range) return;
      close();
      view.question = '';
      void videoAiWrite(host);
      studioSend(host.studio, text, vtlRangeQuote(host, range));
      host.videoSide('ai');
    };
    field.addEventListener('keydown', (event) => {
      // Shift+Enter makes a new line, and an Enter that confirms a composed character belongs to
      // the input method; neither may send.
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      send();
    });
    menu.classList.add('tl-ask');
    menu.append(el('label', 'field', field), button('btn small primary', send, t('mvideo.range.send')));
  });
}

export function paintRangeBar(host: TimelineHost, bar: HTMLElement): void {
  const { film } = host;
  const { range } = film;
  bar.hidden = !range || film.tlOff;
  if (!range) {
    sync(bar, []);
    return;
  }
  // `name` gives the key and both texts: 'io.insert' reads `mvideo.io.insert` and
  // `mvideo.io.insertHint`. A new button therefore needs both entries in the language files.
  const worded = (name: string, look: string, press: Control['press'], disabled = false) =>
    control({
      key: name,
      className: `btn small ${look}`,
      face: t(`mvideo.${name}`),
      title: t(`mvideo.${name}Hint`),
      disabled,
      press,
    });
  const insert = (anchor: HTMLElement) => vtlInsertMenu(host, anchor);
  const close = control({
    key: 'close',
    className: 'iconbtn',
    face: VTL_ICON.close,
    title: withKey(t('mvideo.range.off'), keyOf('marksOff')),
    press() {
      film.range = null;
      repaint(host);
    },
  });
  if (!isRange(range))
    sync(bar, [
      plain('times', 'timecode', progCode(range.a, film.cut.fps)),
      worded('io.insert', 'quiet', insert),
      close,
    ]);
  else
    sync(bar, [
      plain('times', 'timecode', dotted(codes(host, range), lengthText(range.b - range.a))),
      worded('range.cut', 'quiet danger', () => vtlRangeExtract(host)),
      worded('io.replace', 'quiet', insert),
      worded('range.ask', 'primary', (anchor) => vtlRangeAsk(host, anchor)),
      worded(
        'range.render',
        'quiet',
        () => host.videoMontage({ ...range }),
        !film.ffmpeg || film.running.size > 0,
      ),
      close,
    ]);
}
