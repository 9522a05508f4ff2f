// The board of settings: speech or an effect on the left, a song on the right, each with its model and its go button.
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t, uiLang } from '../../base/i18n.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaMenuCheck } from '../../media-kit/menu.ts';
import { soundModelBtn, soundSeg } from '../../media-kit/widgets.ts';
import { SOUND_VOICE_TABS } from '../catalogues.ts';
import { soundRun } from '../sound-runs.ts';
import {
  type SoundHost,
  type SoundState,
  soundBatch,
  soundChanged,
  soundRef,
  soundSetTab,
} from '../sound-state.ts';
import { type Block, type GoFace, soundUi, wordsOf } from './fields.ts';
import { soundSfxBlocks, soundSfxGo, soundSfxModels } from './sfx-form.ts';
import { soundCreate, soundMusicBlocks, soundSongGo, soundSongModels } from './song-column.ts';
import { soundSpeechBlocks, soundSpeechGo, soundSpeechModels } from './speech-form.ts';

/** What each board showed of the list when it was painted. */
const painted = new WeakMap<HTMLElement, string>();

/**
 * The snapshot that soundFollowList compares, as one string. For the batch it holds only whether
 * each file is the current one, so a batch of three with its second file chosen gives
 * [false,true,false]. Anything new that the board shows from the list must be added here, or the
 * board stays stale when it changes.
 */
const listFacts = (sound: SoundState): string =>
  JSON.stringify([
    uiLang(),
    sound.models,
    sound.voiceCat,
    soundRef(sound)?.name,
    soundBatch(sound).map(({ path }) => path === sound.cur),
  ]);

/**
 * Returns the column with a go button that has no label yet. soundPaintGo must run after it to
 * give the button its text, title and disabled state.
 */
function soundColumn(
  kind: 'voice' | 'song',
  title: Node,
  model: HTMLElement,
  blocks: Block[],
  run: () => unknown,
): HTMLElement {
  // A double press pays once, and so does a held Enter, which would click again and again.
  const go = button('btn primary snd-go', ({ detail }) => detail < 2 && run());
  // A click made with the keyboard has a detail of 0 and would pass the test above, so repeats are
  // stopped here, before they become clicks. The first Enter still works.
  go.addEventListener('keydown', (event) => event.repeat && event.key === 'Enter' && event.preventDefault());
  const column = el(
    'section',
    'pane snd-column',
    el('div', 'pane-head', title, focusKey(model, `model-${kind}`)),
    el('div', 'pane-body', ...blocks),
    el('div', 'snd-foot', focusKey(go, `go-${kind}`)),
  );
  column.dataset.column = kind;
  return column;
}

/**
 * The form's fields are spread into a new order, so later changes to those fields don't reach a
 * job that was already handed to soundRun.
 */
function soundVoiceCreate(host: SoundHost): Promise<void> {
  const { vtab, speech, sfx } = host.sound;
  soundSetTab(host, vtab);
  return soundRun(host, vtab === 'speech' ? { kind: 'speech', ...speech } : { kind: 'sfx', ...sfx });
}

function voiceColumn(host: SoundHost): HTMLElement {
  const { studio, sound } = host;
  const tabs = soundSeg(SOUND_VOICE_TABS, sound.vtab, wordsOf('col'), (tab) => {
    // vtab is the form on the left and tab is the list, and the two can differ. With the list on
    // songs, a press on sfx changes vtab and then moves the list too. If the list is there
    // already, only the change is announced.
    sound.vtab = tab;
    if (sound.tab === tab) soundChanged(host);
    else soundSetTab(host, tab);
  });
  const [model, blocks] =
    sound.vtab === 'speech'
      ? [soundModelBtn(studio, soundSpeechModels(host), soundUi(host)), soundSpeechBlocks(host)]
      : [soundModelBtn(studio, soundSfxModels(host), soundUi(host)), soundSfxBlocks(host)];
  return soundColumn('voice', tabs, model, blocks, () => soundVoiceCreate(host));
}

function songColumn(host: SoundHost): HTMLElement {
  const model = soundModelBtn(host.studio, soundSongModels(host), soundUi(host));
  return soundColumn(
    'song',
    el('h3', 'pane-title cut', t('msound.col.music')),
    model,
    soundMusicBlocks(host),
    () => soundCreate(host),
  );
}

/**
 * The faces are matched to the buttons by position, so their order must be that of the columns in
 * soundPaintPanel: voice first, song second. Only the buttons are touched, which makes this fit to
 * call while somebody types. On a board with no buttons yet the values go to a throwaway object.
 */
export function soundPaintGo(host: SoundHost, board: HTMLElement): void {
  const faces: GoFace[] = [
    host.sound.vtab === 'speech' ? soundSpeechGo(host) : soundSfxGo(host),
    soundSongGo(host),
  ];
  const buttons = board.querySelectorAll('.snd-go');
  for (const [at, { label, hasModel, lacks }] of faces.entries())
    Object.assign(buttons[at] ?? {}, {
      textContent: label,
      disabled: !hasModel || Boolean(lacks),
      title: lacks ? t(lacks) : '',
    });
}

export function soundPaintPanel(host: SoundHost, board: HTMLElement): void {
  const bodies = () => [...board.querySelectorAll('.pane-body')];
  // Read before the columns are replaced, because the new bodies start at the top. The positions
  // are put back by index, and a first paint, which has none, falls back to 0.
  const scrolled = bodies().map(({ scrollTop }) => scrollTop);
  keepFocus(board, () => {
    board.replaceChildren(voiceColumn(host), songColumn(host));
    soundPaintGo(host, board);
  });
  for (const [at, body] of bodies().entries()) body.scrollTop = scrolled[at] ?? 0;
  // Recorded once the columns are built, so the next soundFollowList compares with what is now on
  // the board.
  painted.set(board, listFacts(host.sound));
  mediaMenuCheck(host.studio);
}

/** After a new list or selection the board is left alone, unless it shows something that has changed. */
export function soundFollowList(host: SoundHost, board: HTMLElement): void {
  // A board that was never painted is painted even when there is an error. A painted one keeps its
  // columns while an error stands, and its old snapshot too, so a difference still leads to a
  // repaint once the error is gone.
  const before = painted.get(board);
  if (before === listFacts(host.sound) || (before && host.sound.error)) soundPaintGo(host, board);
  else soundPaintPanel(host, board);
}
