// The singing portrait: which piece of which song the person in the photo sings.
import { TALK_MAX, TALK_MIN, TALK_RES } from '../../../shared/video/video-draft.ts';
import { songLength, TALK_DEF } from '../../../shared/video/video-orders.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { importSounds } from '../../media-kit/sound-import.ts';
import { soundPick, soundSeg } from '../../media-kit/widgets.ts';
import { projectBaseName } from '../../state/projects.ts';
import { binActs, binButton, binHint, binLine, binNumber } from '../properties/rows.ts';
import { imported } from '../runs/import.ts';
import type { VideoHost } from '../video-state.ts';
import { fixedValue, setDraft } from './draft.ts';

/**
 * Builds the rows that pick a song, the second it starts from and how long the portrait sings.
 * Every control writes to the draft through `setDraft`, and the redraw derives the rest from it,
 * such as the bounds of the start and the warning. A new song, picked or imported, resets the
 * start to 0, because the old second belonged to another song. Of several imported files the last
 * one is taken.
 */
async function talkAddSong(host: VideoHost): Promise<void> {
  const file = (await imported(host, importSounds(host.studio))).at(-1);
  if (file) setDraft(host, { song: projectBaseName(file), at: 0 });
}

function songRow(host: VideoHost): HTMLElement {
  // Names are the values and titles the labels; if a name occurs twice, the later title holds.
  const titles = new Map(host.film.music.map(({ name, title }) => [name, title]));
  if (titles.size === 0) return binHint(t('mvideo.talk.noSong'));
  const label = (name: string) => titles.get(name) ?? t('mvideo.talk.pick');
  // A song in the draft that is no longer in the list shows the text that asks for a pick.
  const picker = soundPick(host.studio, [...titles.keys()], host.film.draft.song, label, (song) =>
    setDraft(host, { song, at: 0 }),
  );
  return binLine('mvideo.talk.song', picker);
}

/** "To the end" may mean less than the person expects. */
function warning({ film: { draft, music } }: VideoHost): HTMLElement | '' {
  const dur = songLength(music, draft.song);
  // A length set by hand needs no warning, nor does a song that isn't in the list.
  if (draft.talkLen || !music.some(({ name }) => name === draft.song)) return '';
  if (!dur) return binHint(t('mvideo.talk.lenUnknown', { n: TALK_DEF }));
  // What counts is the rest after the start: a song of 700 s from second 30 leaves 670 s to
  // compare with `TALK_MAX`. The hint names the cap in minutes.
  return dur - draft.at > TALK_MAX ? binHint(t('mvideo.talk.lenCap', { n: TALK_MAX / 60 })) : '';
}

export function talkBody(host: VideoHost): HTMLElement {
  const { draft, music } = host.film;
  // Stores whole seconds: 12.6 becomes 13.
  const whole = (field: 'at' | 'talkLen', min: number, max: number) =>
    binNumber(draft[field], { min, max }, t('mvideo.tl.s'), (value) =>
      setDraft(host, { [field]: Math.round(value) }),
    );
  // The mode has no field of its own: a `talkLen` of 0 means "to the end". Switching to seconds
  // therefore has to put in a number, `TALK_DEF` when there is none.
  const mode = soundSeg(
    ['end', 'sec'],
    draft.talkLen ? 'sec' : 'end',
    (name) => t(`mvideo.talk.len.${name}`),
    (name) => setDraft(host, { talkLen: name === 'end' ? 0 : draft.talkLen || TALK_DEF }),
  );
  const length = el('span', 'bin-pair', mode, draft.talkLen ? whole('talkLen', TALK_MIN, TALK_MAX) : '');
  // Rounded down, so that the latest start of a song of 187.6 s is 187 and not past its end. An
  // unknown length falls back to `TALK_MAX`.
  const latest = Math.floor(songLength(music, draft.song) || TALK_MAX);
  return el(
    'div',
    '',
    binLine('mvideo.talk.model', fixedValue('InfiniteTalk'), 'mvideo.talk.modelHint'),
    songRow(host),
    binActs(binButton('mvideo.talk.addSong', () => talkAddSong(host), 'mvideo.talk.addSongHint')),
    binLine('mvideo.talk.from', whole('at', 0, latest), 'mvideo.talk.fromHint'),
    binLine('mvideo.length', length, 'mvideo.talk.lenHint'),
    warning(host),
    binLine(
      'mvideo.quality',
      soundSeg(TALK_RES, draft.talkRes, String, (talkRes) => setDraft(host, { talkRes })),
    ),
  );
}
