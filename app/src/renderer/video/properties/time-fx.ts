// The Properties rows of a V1 clip for reverse, the freeze frame and the picture in a corner.
import { photoTitle } from '../../../shared/media/photo.ts';
import { fileNamed } from '../../../shared/montage/layout.ts';
import type { Clip } from '../../../shared/montage/record.ts';
import { VIDEO_HOLDS, VIDEO_PIP_CORNERS, VIDEO_PIP_SIZES } from '../../../shared/video/video-time.ts';
import { t } from '../../base/i18n.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import { type VideoHost, videoLabel, videoTitleOf } from '../video-state.ts';
import { binLine, binOnOff, type Change, percent, seconds } from './rows.ts';

export function binTimeFx({ studio, film }: VideoHost, clip: Clip, change: Change): HTMLElement[] {
  // Replaces whole fields of `fx`, so a change inside `pip` has to pass the rest of it along.
  const set = (patch: Partial<Clip['fx']>) => void change(() => void Object.assign(clip.fx, patch));
  const hinted = (name: string, control: HTMLElement) =>
    binLine(`mvideo.fx.${name}`, control, `mvideo.fx.${name}Hint`);
  const { rev, hold, pip } = clip.fx;
  const rows: HTMLElement[] = [];
  // A photo has no motion to reverse or freeze, so it gets only the corner picture rows.
  if (!clip.image) {
    const length = (n: number) => (n ? seconds(n) : t('mvideo.fx.no'));
    rows.push(
      hinted(
        'rev',
        binOnOff(rev, (on) => set({ rev: on })),
      ),
      hinted(
        'hold',
        soundPick(studio, VIDEO_HOLDS, hold, length, (n) => set({ hold: n })),
      ),
    );
  }

  // The prefix tells a video from a photo of the same name; the empty key means no corner picture.
  const keys = [
    '',
    ...film.items.map(({ name }) => `v:${name}`),
    ...film.photos.map(({ name }) => `i:${name}`),
  ];
  // Both prefixes are two characters long. A video that has left the list is shown by its bare
  // name, and the empty key ends up as the text for none.
  const label = (key: string) => {
    const name = key.slice(2);
    if (key.startsWith('i:')) {
      const title = photoTitle(fileNamed(film.photos, name)?.meta ?? {});
      return t('mvideo.pip.photo', { name: title || videoTitleOf({ name, path: '' }) });
    }
    const item = fileNamed(film.items, name);
    return item ? videoLabel(item) : name || t('mvideo.fx.no');
  };
  // The order of the spread matters: defaults first, then the present choice, then the new file. A
  // picture of size 50 keeps its 50 when another file is picked; a first one gets 33 at `tr`.
  const pick = (key: string) =>
    set({
      pip: key ? { corner: 'tr', size: 33, ...pip, name: key.slice(2), image: key.startsWith('i:') } : null,
    });
  // A corner picture whose file is not listed shows as none here, though the record keeps it and
  // the two rows below still appear.
  const shown = keys.find((key) => pip && key === `${pip.image ? 'i' : 'v'}:${pip.name}`) ?? '';
  rows.push(hinted('pip', soundPick(studio, keys, shown, label, pick)));
  if (!pip) return rows;

  const corners = soundPick(
    studio,
    VIDEO_PIP_CORNERS,
    pip.corner,
    (corner) => t(`mvideo.pip.${corner}`),
    (corner) => set({ pip: { ...pip, corner } }),
  );
  const sizes = soundPick(studio, VIDEO_PIP_SIZES, pip.size, percent, (size) =>
    set({ pip: { ...pip, size } }),
  );
  return [...rows, binLine('mvideo.fx.pipCorner', corners), binLine('mvideo.fx.pipSize', sizes)];
}
