/*
 * Draws the unfolded view of every room in a house, one captioned figure per room, and offers the
 * set as a view of the sheet. The view makes its root once and refills the same page on each
 * redraw, reading the house and the display settings from the sheet at that moment. The helpers
 * for caption, title and drawing are exported, so one room can also be drawn without the view.
 */
import type { Drawing } from '../../../shared/house/drawings/figure.ts';
import { archUnfold } from '../../../shared/house/drawings/unfold.ts';
import type { HouseModel, Level, Room } from '../../../shared/house/model.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sideNote } from '../controls.ts';
import type { ArchView } from '../sheet-state.ts';
import { type ArchShow, archLettering, archLevelsNote } from '../show.ts';
import { drawingSvg } from '../svg.ts';

export const captioned = (drawing: SVGElement, caption: string): HTMLElement =>
  el('figure', 'arch-figure', drawing, el('figcaption', '', caption));

/** A level without a name leaves no dot behind the room's. */
export const roomTitle = (key: string, room: Room, level: Level): string =>
  t(key, { room: room.name || t('arch.room.unnamed'), level: level.name }).replace(/ · $/, '');

/** With texts of this size in millimetres of the house, or of one that suits the drawing. */
export const unfolded = (
  house: HouseModel,
  show: ArchShow,
  level: Level,
  room: Room,
  size?: number,
): Drawing =>
  archUnfold(house, level, room, {
    ...archLettering(show),
    sides: ['n', 'e', 's', 'w'].map((side) => t(`arch.o.site.fallDir.${side}`)),
    ...(size && { size }),
  });

export const archUnfoldView: ArchView = (sheet) => {
  // A tabIndex of 0 lets the keyboard focus the page.
  const page = Object.assign(el('div', 'pane-body arch-page'), { tabIndex: 0 });
  return {
    root: el('div', 'pane', page),
    redraw() {
      const sheets = sheet.m.levels.flatMap((level) =>
        level.rooms.map((room) => {
          const drawing = unfolded(sheet.m, sheet.show, level, room);
          return captioned(drawingSvg(drawing, 'el'), roomTitle('arch.unfold.title', room, level));
        }),
      );
      // Without a room on any level the list is empty, and one line of text stands in for the
      // note.
      page.replaceChildren(
        ...sheets,
        sheets.length > 0
          ? sideNote(archLevelsNote('arch.unfold.note', sheet.show))
          : el('p', 'empty-state', t('arch.unfold.none')),
      );
    },
  };
};
