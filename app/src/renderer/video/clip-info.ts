// Under the Source view: what the chosen video is, and what can be done with it.
import { cutAddClip } from '../../shared/montage/edits.ts';
import type { EditKind } from '../../shared/video/video-jobs.ts';
import type { VideoListItem } from '../../shared/video/video-library.ts';
import { button, firstPress, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashUnsaved, toastWhile } from '../base/toast.ts';
import { mediaMenu, mediaMenuItem } from '../media-kit/menu.ts';
import { lengthTime } from '../media-kit/sound-wav.ts';
import { STUDIO_ICON } from '../studio/studio-icons.ts';
import { settle, VTL_ICON, vtlSrcAdd } from '../timeline/index.ts';
import { videoEditForm } from './edit-form.ts';
import { binActs, binButton, say } from './properties/rows.ts';
import { newEdit, typedWords, videoTrash } from './source-clip.ts';
import { type VideoHost, videoTitleOf } from './video-state.ts';

/**
 * Draws a head with the title, the facts, save and trash, then a row of edit buttons ending in the
 * step into the montage. The open edit lives in `film.edit`: a press changes it and repaints the
 * main view, and the redraw works out from it which button is pressed and whether the settings
 * form follows. No button therefore updates itself in place.
 */
const DAY_MS = 86_400_000;
const VIDEO_EDITS: readonly EditKind[] = ['extend', 'upscale', 'restyle', 'sound', 'nobg'];
/**
 * These kinds sit in the menu of `moreButton`; a kind belongs in one of the two lists, or it would
 * be offered twice.
 */
const VIDEO_EDITS_MORE: readonly EditKind[] = ['subs', 'dub'];

function videoMetaLine({ meta }: VideoListItem): string {
  const { kind, duration, model, resolution, ratio } = meta;
  // Empty facts drop out in the filter below, so a duration of 0 leaves no stray dot. The ratio is
  // told only for the kind 'video'. Without model and ratio, the line is just kind, length and
  // resolution.
  const facts = [duration && lengthTime(duration), model, resolution, kind === 'video' && ratio];
  return [t(`mvideo.kind.${kind || 'import'}`), ...facts].filter(Boolean).join(' · ');
}

function toggleEdit(host: VideoHost, kind: EditKind): void {
  const { film } = host;
  // The key has to be built as `videoEditForm` builds it, path, space, kind, or the words typed
  // earlier would not come back.
  const prompt = typedWords.get(`${film.cur} ${kind}`) ?? '';
  // The same kind again closes the form. Another kind starts from `newEdit`, so of earlier input
  // only the words return, not the settings.
  film.edit = film.edit?.kind === kind ? null : { ...newEdit(kind), prompt };
  host.videoPaintMain();
}

function editButton(host: VideoHost, kind: EditKind): HTMLElement {
  // Only the sound edit depends on ffmpeg; without it the button stays visible but disabled, and
  // its hint gives the reason.
  const disabled = kind === 'sound' && !host.film.ffmpeg;
  const hint = disabled ? 'mvideo.noFfmpeg' : `mvideo.actHint.${kind}`;
  const made = binButton(`mvideo.act.${kind}`, () => toggleEdit(host, kind), hint);
  return Object.assign(made, { disabled, ariaPressed: String(host.film.edit?.kind === kind) });
}

function moreButton(host: VideoHost): HTMLElement {
  // While an edit from the menu is open, the button bears that edit's name and counts as pressed;
  // otherwise it reads "more".
  const open = VIDEO_EDITS_MORE.find((kind) => kind === host.film.edit?.kind);
  const fill = (menu: HTMLElement, close: () => void) => {
    for (const kind of VIDEO_EDITS_MORE) {
      const item = mediaMenuItem(t(`mvideo.act.${kind}`), '', kind === open, () => {
        close();
        toggleEdit(host, kind);
      });
      menu.append(Object.assign(item, { title: t(`mvideo.actHint.${kind}`) }));
    }
  };
  // The handler names `made` itself, as the element the menu belongs to. That works because it
  // runs on a press, after the assignment.
  const made: HTMLElement = binButton(`mvideo.act.${open ?? 'more'}`, () =>
    mediaMenu(host.studio, made, fill),
  );
  return Object.assign(made, { ariaHasPopup: 'menu', ariaPressed: String(!!open) });
}

/**
 * Success is told by `say`, but the answer goes on to `flashUnsaved` either way.
 */
async function saveCopy(host: VideoHost, { path }: VideoListItem): Promise<void> {
  const answer = await toastWhile(t('common.saving'), sundrel().videoSaveAs(path), host.studio.sheet);
  if (answer.ok) say(host, t('mvideo.saved'));
  // A long film is copied for minutes: whoever has gone away meanwhile is still to read this.
  flashUnsaved(answer, t('mvideo.saveFail'), host.studio.sheet, DAY_MS);
}

export function videoInfo(host: VideoHost, item: VideoListItem): HTMLElement {
  const { film } = host;
  const title = videoTitleOf(item);
  const sign = (paths: readonly string[], hint: string, onPress: (event: MouseEvent) => unknown) =>
    named(button('iconbtn', onPress, svgIcon(paths)), hint);
  // The tooltip holds the prompt the video was made from, or the title when there is none.
  const name = Object.assign(el('b', 'cut', title), { title: item.meta.prompt || title });
  const head = el(
    'div',
    'vid-info-head',
    el('div', 'job-text', name, videoMetaLine(item)),
    sign(STUDIO_ICON.download, `${t('common.save')} · ${title}`, () => saveCopy(host, item)),
    sign(
      VTL_ICON.trash,
      t('mvideo.trash'),
      firstPress(() => videoTrash(host, item, sundrel().videoTrash)),
    ),
  );
  // Clips are matched by name, and one match is enough to put a note in place of the button. On a
  // press `vtlSrcAdd` has the first go; `cutAddClip` adds the whole item only when that returns
  // something falsy.
  const toCut = film.cut.clips.some((clip) => clip.name === item.name)
    ? el('span', 'side-note', t('mvideo.act.inCut'))
    : binButton(
        'mvideo.act.cut',
        () => vtlSrcAdd(host, item) || settle(host, cutAddClip(film, item, 'video'), true),
        'mvideo.actHint.cut',
      );
  const acts = binActs(
    ...VIDEO_EDITS.map((kind) => editButton(host, kind)),
    moreButton(host),
    el('span', 'spacer'),
    toCut,
  );
  return el('div', 'vid-info', head, acts, film.edit ? videoEditForm(host, item, film.edit) : '');
}
