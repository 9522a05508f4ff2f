// The two cards of the song column that hold words: the lyrics with their singers, and the style.
import { ask } from '../../base/ask.ts';
import { button, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { keyActivate } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaShows } from '../../media/media-state.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { SOUND_CHIPS, SOUND_STYLES } from '../catalogues.ts';
import {
  type LyricPart,
  soundLyricParts,
  styleHas,
  styleToggled,
  suggestedStyles,
  withNextSinger,
  withoutHeadings,
} from '../lyrics.ts';
import { type SoundHost, styleChips, tell } from '../sound-state.ts';
import { areaOf, chip, setter } from './fields.ts';

/**
 * Later parts of a long song are missing from the folded card only; the field has the whole text.
 */
const SUMMARY_ROWS = 8;
const SPARK_ICON = ['M12 3.5l2.2 6.3 6.3 2.2-6.3 2.2-2.2 6.3-2.2-6.3L3.5 12l6.3-2.2z'];
/**
 * Must match the focus key that `lyricsField` gives its field, or neither folding nor opening
 * finds it.
 */
const LYRICS_FIELD = 'textarea[data-focus="lyrics"]';

/**
 * An empty draft shows this field even when `lyricsEdit` is off. The first letter typed switches
 * it on, so that a repaint doesn't fold the card under the person's hands.
 */
function lyricsField(host: SoundHost): HTMLElement {
  const { sound } = host;
  const area = areaOf(host, sound.draft, 'lyrics', 8, 'msound.lyricsPh', () => {
    sound.lyricsEdit = true;
    host.paintGo();
  });
  // Only this card changes, so that a menu which the press opened stays open.
  const fold = () => {
    // Looked up anew, because a repaint may have put another field in place of `area` since the
    // blur.
    const shown = host.studio.sheet.querySelector(LYRICS_FIELD);
    // Nothing to do when the card is already folded, or when the focus has come back to the field.
    if (!sound.lyricsEdit || (shown && shown === docOf(shown).activeElement)) return;
    sound.lyricsEdit = false;
    shown?.replaceWith(soundLyricsBody(host));
  };
  // The press that took the focus away must still meet what it aimed at.
  area.addEventListener('blur', () => void pressOver(docOf(area)).then(() => setTimeout(fold)));
  return focusKey(area, 'lyrics');
}

/**
 * Each press gives the part its next singer by rewriting the lyrics. The focus key holds the line,
 * so the focus finds the same part after the repaint.
 */
function singerMark(host: SoundHost, part: LyricPart): HTMLElement {
  const { draft } = host.sound;
  const who = part.who || 'none';
  const next = (event: Event) => {
    // The mark lies inside the summary, whose own click would open the field.
    event.stopPropagation();
    setter(host, draft, 'lyrics')(withNextSinger(draft.lyrics, part));
  };
  const mark = button('snd-mark', next, t(`msound.mark.${who}`));
  mark.title = `${part.tag} · ${t(`msound.who.${who}`)}`;
  mark.dataset.who = who;
  return focusKey(mark, `singer-${part.line}`);
}

/**
 * Gives the open field while the lyrics are edited or blank, otherwise a summary that opens it on
 * a click or a key.
 */
export function soundLyricsBody(host: SoundHost): HTMLElement {
  const { sound } = host;
  const { lyrics, voice } = sound.draft;
  if (sound.lyricsEdit || !lyrics.trim()) return lyricsField(host);
  // Only the first line of a part is shown: two lines "a" and "b" give "a…", and "a" alone stays
  // "a".
  const line = (front: Node | string, [first = '', ...more]: readonly string[]) =>
    el('div', 'snd-line', front, el('span', 'cut', more.length > 0 ? `${first}…` : first));
  const rows = soundLyricParts(lyrics)
    .slice(0, SUMMARY_ROWS)
    .map((part) =>
      line(
        voice === 'duet' ? singerMark(host, part) : el('span', 'side-note snd-tag cut', part.tag),
        part.lines,
      ),
    );
  // Lyrics in which no parts were found still get one row. Blank lines vanish in the split, so
  // "a", a gap and "b" also give "a…".
  if (rows.length === 0) rows.push(line('', lyrics.trim().split(/\s*\n\s*/)));
  const open = () => {
    sound.lyricsEdit = true;
    // The repaint puts the field in place of the summary, so the search for it has to come after.
    // The caret goes to the end of the text.
    host.paintPanel();
    const area = host.studio.sheet.querySelector<HTMLTextAreaElement>(LYRICS_FIELD);
    area?.focus();
    area?.setSelectionRange(lyrics.length, lyrics.length);
  };
  const summary = focusKey(el('div', 'snd-lyrics', ...rows), 'summary');
  summary.title = t('msound.lyricsEdit');
  summary.addEventListener('click', open);
  keyActivate(summary, open);
  return summary;
}

/** Styles that suit the lyrics; without any words, the next few of the list. */
async function soundStyleAi(host: SoundHost): Promise<void> {
  const { sound } = host;
  const words = withoutHeadings(sound.draft.lyrics);
  const style = sound.draft.style.trim();
  if (!words) {
    // Wraps round at the end of the list: with 6 chips and 20 styles, 18 is followed by 4.
    sound.chipsAt = (sound.chipsAt + SOUND_CHIPS) % SOUND_STYLES.length;
    sound.chips = styleChips(sound.chipsAt);
    return host.paintPanel();
  }
  // Painted before the request so that the button is disabled while it runs.
  sound.styleBusy = true;
  host.paintPanel();
  const answer = await ask(() => sundrel().cleanText(style ? `Style: ${style}\n${words}` : words, 'song'));
  // Reset before the check below; otherwise the button would still be disabled when the person
  // comes back to the panel.
  sound.styleBusy = false;
  if (!mediaShows(host.studio, 'sound')) return;
  const found = answer.ok ? suggestedStyles(answer.text) : [];
  if (found.length > 0) sound.chips = found;
  else tell(host, t('improve.failed') + (answer.ok ? '.' : `: ${answer.error}`));
  host.paintPanel();
}

export function soundStyleBody(host: SoundHost): HTMLElement {
  const { draft, chips: words, styleBusy } = host.sound;
  // Reads `chips`, which is declared further down. That works because it first runs after the
  // chips are made, and then on each change of the text.
  const markChips = () => {
    for (const each of chips) each.ariaPressed = String(styleHas(draft.style, each.textContent ?? ''));
  };
  const area = areaOf(host, draft, 'style', 2, 'msound.stylePh', markChips);
  // A chip changes the field and sends an input event, so a press saves the style and marks the
  // chips just as typing does.
  const chips = words.map((word) => chip(word, area, styleToggled));
  markChips();
  const suggest = named(
    button('iconbtn', () => void soundStyleAi(host), svgIcon(SPARK_ICON)),
    t('msound.styleAi'),
  );
  Object.assign(suggest, { disabled: styleBusy, ariaBusy: String(styleBusy) });
  return el('div', '', area, el('div', 'pane-acts snd-chips', focusKey(suggest, 'suggest'), ...chips));
}
