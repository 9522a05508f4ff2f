/*
 * Supplies the Russian, English and Armenian wording for a gauge of how full the model's memory
 * is, for the results of compacting a chat, and for two messages shown when the agent or the app
 * does not answer. It is plain data: a key picks an entry, a language code picks the text, and
 * names in braces mark where values go. Several entries are pieces of a longer line rather than
 * whole sentences, so their spaces and punctuation matter.
 */
import type { Strings } from './entry.ts';

/**
 * Pieces carry their own joints. The compact hint starts with a full stop and a space, so it fits
 * behind a text that has none, such as the overflow line. approxWord ends in a space because
 * {about}{pct} has none between: "about " and 62 give "Filled about 62%", an empty {about} gives
 * "Filled 62%", and a trimmed word would give "about62%". In fillLine the template holds that
 * space, so stateEstimate has none at its end. The cost piece brings its own " · " separator.
 */
export const contextRingStrings: Strings = {
  'ctx.ring.aria': { ru: 'Насколько заполнен чат', en: 'How full the chat is', hy: 'Որքան է լցված զրույցը' },
  'ctx.ring.hintCompactChat': {
    ru: '. Нажмите, чтобы освободить место',
    en: '. Press to make room',
    hy: '։ Սեղմեք՝ տեղ ազատելու համար',
  },
  'ctx.ring.unknownWindow': {
    ru: 'Объём памяти модели станет известен после первого ответа',
    en: 'The size of the model’s memory will be known after its first answer',
    hy: 'Մոդելի հիշողության ծավալը հայտնի կդառնա առաջին պատասխանից հետո',
  },
  'ctx.ring.overflow': {
    ru: 'Память модели заполнена целиком',
    en: 'The model’s memory is full',
    hy: 'Մոդելի հիշողությունն ամբողջությամբ լցված է',
  },
  'ctx.ring.fillLine': {
    ru: '{state} {pct}%: {used} из {win} токенов',
    en: '{state} {pct}%: {used} of {win} tokens',
    hy: '{state} {pct}%՝ {used} / {win} թոքեն',
  },
  'ctx.ring.stateFilled': { ru: 'Занято', en: 'Filled', hy: 'Զբաղված է' },
  'ctx.ring.stateEstimate': { ru: 'Занято примерно', en: 'Filled about', hy: 'Զբաղված է մոտ' },
  'ctx.claudeRing.normal': {
    ru: 'Занято {about}{pct}%: {used} из {win} токенов',
    en: 'Filled {about}{pct}%: {used} of {win} tokens',
    hy: 'Զբաղված է {about}{pct}%՝ {used} / {win} թոքեն',
  },
  'ctx.claudeRing.approxWord': { ru: 'примерно ', en: 'about ', hy: 'մոտ ' },
  'ctx.claudeRing.cost': {
    ru: ' · последний ответ {cost}',
    en: ' · last answer {cost}',
    hy: ' · վերջին պատասխանը՝ {cost}',
  },
  'ctx.ring.compactBtn': { ru: 'Сжать чат', en: 'Compact the chat', hy: 'Սեղմել զրույցը' },
  'ctx.ring.compactFrom50': {
    ru: 'Сжать можно, когда занята половина',
    en: 'The chat can be compacted once it is half full',
    hy: 'Սեղմել կարելի է, երբ կեսը զբաղված է',
  },
  'ctx.pop.window': { ru: 'Память модели', en: 'The model’s memory', hy: 'Մոդելի հիշողությունը' },
  'ctx.pop.used': {
    ru: '{used} / {win} · {pct}%',
    en: '{used} / {win} · {pct}%',
    hy: '{used} / {win} · {pct}%',
  },
  'ctx.pop.untilCompact': {
    ru: 'До сжатия {left}',
    en: '{left} until compaction',
    hy: 'Մինչև սեղմումը՝ {left}',
  },
  'limits.loading': { ru: 'Узнаю лимиты…', en: 'Reading the limits…', hy: 'Ստանում եմ սահմանաչափերը…' },
  'compact.doneCodex': {
    ru: 'Чат сжат: агент помнит главное, переписка осталась на месте.',
    en: 'The chat is compacted: the agent remembers what matters, and the messages stay as they are.',
    hy: 'Զրույցը սեղմված է. գործակալը հիշում է գլխավորը, իսկ նամակագրությունը մնացել է տեղում։',
  },
  'compact.doneCodexNoCtx': {
    ru: 'Чат сжат. Кольцо обновится после следующего ответа.',
    en: 'The chat is compacted. The ring will update after the next answer.',
    hy: 'Զրույցը սեղմված է։ Օղակը կթարմացվի հաջորդ պատասխանից հետո։',
  },
  'compact.doneProvider': {
    ru: 'Чат сжат: вместо ранних сообщений модель получит их краткое изложение.',
    en: 'The chat is compacted: the model gets a summary in place of the earlier messages.',
    hy: 'Զրույցը սեղմված է. վաղ հաղորդագրությունների փոխարեն մոդելը կստանա դրանց ամփոփումը։',
  },
  'conn.agentDown': {
    ru: 'Нет связи с агентом. Перезапустите VARNOLT.',
    en: 'The agent can’t be reached. Restart VARNOLT.',
    hy: 'Գործակալի հետ կապ չկա։ Վերագործարկեք VARNOLT-ը։',
  },
  'err.noAppResponse': {
    ru: 'VARNOLT не ответил',
    en: 'VARNOLT did not answer',
    hy: 'VARNOLT-ը չպատասխանեց',
  },
};
