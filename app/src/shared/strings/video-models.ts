/*
 * Gives short selling points for video generation models, in Russian, English and Armenian, so
 * that a person can tell them apart by strength, price, sound and clip length. Each key is the
 * prefix 'mvideo.m.' followed by a model's identifier, and its value holds the same description
 * under ru, en and hy. The texts are only descriptions: lengths, resolutions and sound stated in
 * them set no limit by themselves.
 */
import type { Strings } from './entry.ts';

/**
 * Identifiers may contain dots, so take one from a key by removing the prefix and not by
 * splitting: 'mvideo.m.hailuo-2.3' split at dots gives four parts and breaks the identifier into
 * 'hailuo-2' and '3'. The dots and hyphens are also why the keys must stay quoted. Several texts
 * compare a model with the rest, such as the cheapest second at 1080p or the most frame shapes, so
 * adding or removing an entry can make another one untrue. Sentences inside a text are parted by
 * full stops, but the last one goes without, as in "Up to 15 s".
 */
export const videoModelsStrings: Strings = {
  'mvideo.m.veo-lite': {
    ru: 'Недорого и всегда со звуком: бытовые сцены и реклама',
    en: 'Inexpensive and always with sound: everyday scenes and ads',
    hy: 'Էժան և միշտ ձայնով՝ առօրյա տեսարաններ և գովազդ',
  },
  'mvideo.m.veo-fast': {
    ru: 'Похоже на настоящую съёмку, с голосами и диалогами',
    en: 'Looks like real footage, with voices and dialogue',
    hy: 'Նման է իրական նկարահանման՝ ձայներով և երկխոսություններով',
  },
  'mvideo.m.kling-3': {
    ru: 'Движения людей, лица и руки: спорт, танец. До 15 с',
    en: 'People in motion, faces and hands: sport, dance. Up to 15 s',
    hy: 'Մարդկանց շարժումներ, դեմքեր և ձեռքեր՝ սպորտ, պար։ Մինչև 15 վ',
  },
  'mvideo.m.seedance-mini': {
    ru: 'Больше всего форм кадра, несколько планов в одном клипе',
    en: 'The most frame shapes, and several shots in one clip',
    hy: 'Կադրի ամենաշատ ձևերը, մի քանի պլան մեկ հոլովակում',
  },
  'mvideo.m.hailuo-2.3': {
    ru: 'Быстрое действие, трюки и живая мимика. Без звука',
    en: 'Fast action, stunts and lively faces. No sound',
    hy: 'Արագ գործողություն, հնարքներ և կենդանի դիմախաղ։ Առանց ձայնի',
  },
  'mvideo.m.wan-2.7': {
    ru: 'Точно следует длинному описанию. Без звука',
    en: 'Follows a long description closely. No sound',
    hy: 'Ճշգրիտ հետևում է երկար նկարագրությանը։ Առանց ձայնի',
  },
  'mvideo.m.omni-flash': {
    ru: 'Сцены из нескольких действий и надписи в кадре, со звуком',
    en: 'Scenes of several steps and lettering in the frame, with sound',
    hy: 'Մի քանի գործողությամբ տեսարաններ և գրություններ կադրում՝ ձայնով',
  },
  'mvideo.m.ltx-2-fast': {
    ru: 'Самая дешёвая секунда в 1080p: черновики и долгие простые планы',
    en: 'The cheapest second at 1080p: drafts and long simple shots',
    hy: 'Ամենաէժան վայրկյանը 1080p որակով՝ սևագրեր և երկար պարզ պլաններ',
  },
  'mvideo.m.sora-2': {
    ru: 'История как в кино: работа камеры и диалоги',
    en: 'A story as in the cinema: camera work and dialogue',
    hy: 'Պատմություն՝ ինչպես կինոյում․ տեսախցիկի աշխատանք և երկխոսություններ',
  },
  'mvideo.m.kling-4': {
    ru: 'Самые правдоподобные люди и движения, со звуком. Дорого',
    en: 'The most lifelike people and motion, with sound. Expensive',
    hy: 'Ամենաիրական մարդիկ և շարժումները՝ ձայնով։ Թանկ է',
  },
  'mvideo.m.seedance-2.5': {
    ru: 'Несколько планов с одними и теми же героями. Дорого',
    en: 'Several shots with the same characters. Expensive',
    hy: 'Մի քանի պլան նույն հերոսներով։ Թանկ է',
  },
  'mvideo.m.pixverse-6': {
    ru: 'Недорогие яркие клипы для соцсетей, эффекты и аниме',
    en: 'Inexpensive, striking clips for social media, effects and anime',
    hy: 'Էժան, վառ հոլովակներ սոցցանցերի համար, էֆեկտներ և անիմե',
  },
  'mvideo.m.runway-4': {
    ru: 'Оживляет фото плавным движением камеры. Только по фото, без звука',
    en: 'Brings a photo to life with smooth camera moves. From a photo only, no sound',
    hy: 'Կենդանացնում է լուսանկարը տեսախցիկի սահուն շարժումով։ Միայն լուսանկարից, առանց ձայնի',
  },
  'mvideo.m.grok-video': {
    ru: 'Быстрые смелые идеи, клипы от 3 с',
    en: 'Quick bold ideas, in clips from 3 s',
    hy: 'Արագ, համարձակ գաղափարներ՝ 3 վայրկյանից սկսած',
  },
  'mvideo.m.veo-3.1': {
    ru: 'Лучшая картинка и живые диалоги. Дорого',
    en: 'The finest picture and natural dialogue. Expensive',
    hy: 'Լավագույն պատկերը և բնական երկխոսություններ։ Թանկ է',
  },
  'mvideo.m.kling-4-flash': {
    ru: 'Быстро и дешевле, со звуком, до 20 с в 720p',
    en: 'Fast and cheaper, with sound, up to 20 s at 720p',
    hy: 'Արագ և ավելի էժան, ձայնով, մինչև 20 վ 720p որակով',
  },
  'mvideo.m.wan-3': {
    ru: 'Длинные клипы до 30 с со звуком по подробному описанию',
    en: 'Long clips of up to 30 s with sound, from a detailed description',
    hy: 'Երկար հոլովակներ՝ մինչև 30 վ, ձայնով, մանրամասն նկարագրությամբ',
  },
  'mvideo.m.minimax-h3': {
    ru: 'Действие и выразительные лица, до 2K. Без звука',
    en: 'Action and expressive faces, up to 2K. No sound',
    hy: 'Գործողություն և արտահայտիչ դեմքեր, մինչև 2K։ Առանց ձայնի',
  },
  'mvideo.m.vidu-q3': {
    ru: 'Аниме, мультфильмы и реклама с фоновой музыкой',
    en: 'Anime, cartoons and ads with background music',
    hy: 'Անիմե, մուլտֆիլմեր և գովազդ՝ ֆոնային երաժշտությամբ',
  },
  'mvideo.m.luma-ray-3.2': {
    ru: 'Красивый свет и движение камеры, 5 с. Без звука',
    en: 'Rich light and camera moves, 5 s. No sound',
    hy: 'Գեղեցիկ լույս և տեսախցիկի շարժում, 5 վ։ Առանց ձայնի',
  },
};
