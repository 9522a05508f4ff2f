// The four edits that change a song instead of making a new one: their buttons, and the form of the chosen one.
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMoney } from '../../media-kit/money.ts';
import { soundArea } from '../../media-kit/widgets.ts';
import { soundTitleOf } from '../captions.ts';
import { type EditKind, SOUND_EDITS, TEXT_MAX } from '../catalogues.ts';
import { reveal, soundRun } from '../sound-runs.ts';
import { type SoundHost, soundGroup } from '../sound-state.ts';
import { editOrder, needsSelection, soundSelLines } from './song-math.ts';
import { type SongWave, selectionOf } from './wave.ts';

/**
 * Every edit waits for the loaded audio. Music and words also need a selection, while extend and
 * stems apply to the whole song.
 */
const canEdit = (wave: SongWave, kind: EditKind): boolean =>
  wave.audio !== null && (!needsSelection(kind) || selectionOf(wave) !== null);

const needsWords = (kind: EditKind): boolean => kind === 'words' || kind === 'extend';

const priceOf = ({ sound: { prices } }: SoundHost, kind?: EditKind): string =>
  `≈ ${mediaMoney(kind === 'stems' ? prices.stems : prices.edit)}`;

/**
 * Unsent text is kept in sound.typed under the file's path and the mode. soundEditForm builds the
 * same key to write it, so both must change together.
 */
function editButton(host: SoundHost, wave: SongWave, mode: EditKind): HTMLElement {
  const { sound } = host;
  const isOpen = sound.edit?.mode === mode;
  const typed = sound.typed.get(`${wave.item.path} ${mode}`) ?? '';
  const press = () => {
    // The selection is read at the press, not when the button was painted. Music starts from the
    // lines under it, and the other modes from what was typed before. Pressing the open button
    // closes the form but keeps that text.
    const sel = selectionOf(wave);
    sound.edit = isOpen
      ? null
      : { mode, lyrics: mode === 'music' && sel ? soundSelLines(wave.parts, sel) : typed };
    host.paintMain();
    // The area exists only after paintMain has rebuilt the form. Focus must not scroll by itself,
    // because reveal follows.
    if (needsWords(mode)) wave.ui.form.querySelector('textarea')?.focus({ preventScroll: true });
    reveal(host, '.snd-form:not(:empty)');
  };
  const made = button('btn small', press, t(`msound.edit.${mode}`));
  Object.assign(made, {
    title: t(`msound.edit.${mode}Hint`),
    disabled: !canEdit(wave, mode),
    ariaPressed: String(isOpen),
  });
  return focusKey(made, `edit-${mode}`);
}

function soundEditForm(host: SoundHost, wave: SongWave): (Node | string)[] {
  const { edit, typed } = host.sound;
  if (!edit) return [];
  const { mode } = edit;
  const key = `${wave.item.path} ${mode}`;
  // The order is worked out at the press from the current selection. For music, 0.5 to 8 s becomes
  // an intro edit at 8, while 20 to 30 s becomes a words edit from 20 to 30. Without a selection
  // that the mode needs, nothing is started.
  const run = () => {
    const order = editOrder(mode, edit.lyrics, selectionOf(wave), wave.duration);
    if (order) void soundRun(host, { ...order, song: wave.item.name, title: soundTitleOf(wave.item) });
  };
  // Unlike a second press on the edit button, cancelling also forgets the typed text.
  const close = () => {
    typed.delete(key);
    host.sound.edit = null;
    host.paintMain();
  };
  const go = focusKey(button('btn small primary', run, t('mstudio.do')), 'edit-do');
  const take = (text: string) => {
    edit.lyrics = text;
    if (needsWords(mode)) typed.set(key, text);
    // Empty text blocks only words and extend. Music may be sent empty, as editOrder then puts
    // [Instrumental] in its place.
    go.disabled = !canEdit(wave, mode) || (needsWords(mode) && !text.trim());
  };
  // Called once by hand so that go has the right disabled state before anything is typed. It has
  // to come after go is made.
  take(edit.lyrics);
  const area = soundArea(edit.lyrics, 3, t('msound.edit.lyricsPh'), take);
  area.maxLength = TEXT_MAX.lyrics;
  const cancel = focusKey(button('btn small quiet', close, t('common.cancel')), 'edit-cancel');
  return [
    el('div', 'side-note', t(`msound.edit.${mode}Note`)),
    mode === 'stems' ? '' : area,
    el('div', 'snd-line', el('span', 'spacer'), el('span', 'job-price', priceOf(host, mode)), cancel, go),
  ];
}

/** Speech and effects are only listened to. */
export function soundPaintEdits(host: SoundHost, wave: SongWave): void {
  // For other groups the actions and the form keep the empty state that buildEditor gave them.
  if (soundGroup(wave.item) !== 'songs') return;
  wave.ui.actions.replaceChildren(
    ...SOUND_EDITS.map((mode) => editButton(host, wave, mode)),
    el('span', 'side-note', priceOf(host)),
  );
  wave.ui.form.replaceChildren(...soundEditForm(host, wave));
}
