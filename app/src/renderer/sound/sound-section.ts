// Songs, speech and sound effects: the board of settings on top, the list and the editor below it.
import '../look/studio-kit.css';
import './sound.css';
import { ask } from '../base/ask.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { type MediaParts, mediaShows, mediaState } from '../media/media-state.ts';
import { mediaPaintHead, mediaSkeleton } from '../media/media-view.ts';
import type { MediaSection } from '../media/section-table.ts';
import { mediaNoteSpend } from '../media-kit/money.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { onMicOpening } from '../voice/voice-settings.ts';
import { soundOwnHush } from './board/own-voice.ts';
import { soundFollowList, soundPaintGo, soundPaintPanel } from './board/sound-board.ts';
import { checkedItem, soundTitleOf } from './captions.ts';
import { SOUND_MODEL_DEFAULT } from './catalogues.ts';
import { soundDropWave } from './editor/wave.ts';
import { soundCheckJobs } from './job-cards.ts';
import { soundPaintMain, soundWireDrop } from './sound-list.ts';
import { type SoundHost, soundCurrent, soundPickCur, soundState } from './sound-state.ts';

/**
 * One host for each studio, held weakly so that it goes when the studio does.
 */
const hosts = new WeakMap<StudioState, SoundHost>();
/** The latest listing that each studio asked for. An earlier one may lack a file that was chosen since. */
const listings = new WeakMap<StudioState, unknown>();

/**
 * Returns the same host on each call, which also keeps the microphone listener below to one for
 * each studio. The paint functions use `host` before it is assigned, which works because they run
 * later.
 */
function hostOf(studio: StudioState): SoundHost {
  const known = hosts.get(studio);
  if (known) return known;
  // The check is made at each call and not once, since the person can switch sections between an
  // order and its answer.
  const whileShown = (paint: (parts: MediaParts) => void) => () => {
    if (mediaShows(studio, 'sound')) paint(mediaSkeleton(studio));
  };
  const host: SoundHost = {
    studio,
    sound: soundState(studio),
    paintPanel: whileShown(({ lib }) => soundPaintPanel(host, lib)),
    paintGo: whileShown(({ lib }) => soundPaintGo(host, lib)),
    paintMain: whileShown(({ lib, main }) => {
      soundFollowList(host, lib);
      soundPaintMain(host, main);
    }),
    reload: () => soundReload(host),
  };
  hosts.set(studio, host);
  // The listener ends with the studio's signal. The chosen file is only paused, while the own
  // sample is hushed and the panel repainted, and that only if there was one.
  onMicOpening(() => {
    host.sound.wave?.audio?.pause();
    if (!host.sound.ownAudio) return;
    soundOwnHush(host.sound);
    host.paintPanel();
  }, studio.signal);
  return host;
}

async function soundReload(host: SoundHost): Promise<void> {
  const { studio, sound } = host;
  if (!mediaShows(studio, 'sound')) return;
  const asked = ask(() => sundrel().soundList(studio.folder), 'studio.projectOff');
  // The promise itself serves as the mark of the latest request, so it has to be stored before the
  // first wait.
  listings.set(studio, asked);
  const listing = await asked;
  // Repainting during a press would replace the button under the pointer and lose the click.
  await pressOver(docOf(studio.sheet));
  // Both waits leave time for change. If a second listing is asked for before the first arrives,
  // the map holds the second promise and the first answer is dropped.
  if (!mediaShows(studio, 'sound') || listings.get(studio) !== asked) return;
  if (listing.ok) {
    const { models, voice, prices, key, dir, jobsDir, spend } = listing;
    const items = listing.items.map(checkedItem);
    Object.assign(sound, {
      items,
      models,
      voiceCat: voice,
      prices,
      key,
      dirs: { sound: dir, jobs: jobsDir },
      error: '',
    });
    mediaState(studio).spend = mediaNoteSpend(spend);
    // A saved or drafted model may be gone from the catalogue, and the form can't go on with one
    // that isn't listed.
    if (!models.some(({ id }) => id === sound.draft.model)) sound.draft.model = SOUND_MODEL_DEFAULT;
  } else Object.assign(sound, { items: [], error: listing.error });
  // Comes after the new items are in place and before anything is painted, as the selected file
  // may have left the list.
  soundPickCur(sound);
  mediaPaintHead(studio);
  if (listing.ok) soundCheckJobs(host, listing.jobs);
  else host.paintMain();
}

export const soundSection: MediaSection = {
  reload: (studio) => hostOf(studio).reload(),
  paint(studio) {
    const host = hostOf(studio);
    // `dirs` stays null until a listing succeeds, so after a failed first one the next paint asks
    // again.
    if (host.sound.dirs) host.paintMain();
    else void host.reload();
  },
  arrange(studio, { lib, main }) {
    lib.className = 'snd-board';
    main.classList.add('snd-main');
    soundWireDrop(hostOf(studio), main);
  },
  folders: (studio) => Object.values(soundState(studio).dirs ?? {}),
  // Both sounds have to end here, the editor's and the own sample, as nothing of this section is
  // painted once another is shown.
  leave(studio) {
    soundDropWave(soundState(studio));
    soundOwnHush(soundState(studio));
  },
  exportSource(studio) {
    const item = soundCurrent(soundState(studio));
    return item && { path: item.path, at: 0, name: soundTitleOf(item) };
  },
};
