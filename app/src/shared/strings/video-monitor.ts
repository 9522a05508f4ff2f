/*
 * Provides messages for a film editing window in Russian, English and Armenian: a warning about a
 * failed save, a hint for resizing and an invitation shown in place of a film. They are constant
 * texts without placeholders, so they can be displayed as they stand.
 */
import type { Strings } from './entry.ts';

/**
 * The save warning must keep both of its halves: that the montage now exists in this window alone,
 * and what to check, namely disk space and folder permissions. Without the first, a user could
 * close the window and lose the work. The resize hint has no closing full stop, unlike the other
 * two.
 */
export const videoMonitorStrings: Strings = {
  'mvideo.cutNoSave': {
    ru: 'Не удалось записать монтаж в папку студии. Пока он хранится только в этом окне: проверьте место на диске и права на папку.',
    en: 'The montage could not be written to the studio’s folder. For now only this window keeps it: check the free disk space and the folder’s permissions.',
    hy: 'Չհաջողվեց մոնտաժը գրել ստուդիայի պանակում։ Առայժմ այն պահվում է միայն այս պատուհանում․ ստուգեք սկավառակի ազատ տեղը և պանակի իրավունքները։',
  },
  'mvideo.split.hint': {
    ru: 'Потяните, чтобы изменить размер. Двойной щелчок сбрасывает его',
    en: 'Drag to change the size. A double click resets it',
    hy: 'Քաշեք՝ չափը փոխելու համար։ Կրկնակի սեղմումը վերականգնում է այն',
  },
  'mvideo.empty': {
    ru: 'Здесь будет фильм. Перетащите сюда своё видео или опишите первую сцену на вкладке «Создать».',
    en: 'Your film will be here. Drop a video of your own, or describe the first scene on the Create tab.',
    hy: 'Այստեղ կլինի ֆիլմը։ Քաշեք այստեղ ձեր տեսանյութը կամ նկարագրեք առաջին տեսարանը «Ստեղծել» ներդիրում։',
  },
};
