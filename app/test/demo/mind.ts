// The mind of the demo's doubles: it finds the wish in the person's newest message and works as on any day.
import { Stuck, type Work } from '../day/hands.ts';
import { createModel } from '../day/model.ts';
import type { Said } from '../day/projects.ts';
import type { Heard, Mind } from '../doubles/mind.ts';
import { whatICanDo } from './guide.ts';
import { inTongue, type Scene, WISHES, type Wish } from './wishes.ts';

/** Stands for the message, whose own words may be so few that a later text holds them too. */
const ASK = '[the wish]';

const HELD = /The workspace held this change/;

/** What the model says after a hold, or before a call. */
const REMARKS: readonly (readonly [RegExp, Said])[] = [
  [
    HELD,
    {
      en: 'A guard showed me what lies around it. Once more.',
      ru: 'Страж показал, что лежит рядом. Ещё раз.',
    },
  ],
  [/varnolt_task_read/, { en: 'A change needs a plan.', ru: 'Для правки нужен план.' }],
  [/varnolt_task_propose/, { en: 'Here is what I propose.', ru: 'Вот что я предлагаю.' }],
  [/varnolt_file_edit/, { en: 'Now the change itself.', ru: 'Теперь сама правка.' }],
  [/varnolt_file_create/, { en: 'Now the document itself.', ru: 'Теперь сам документ.' }],
  [/varnolt_command/, { en: 'Next, the tests.', ru: 'Дальше тесты.' }],
  [/varnolt_task_accept/, { en: 'The last word is yours.', ru: 'Последнее слово за вами.' }],
  [/cart\.test\.js/, { en: 'First, what the tests expect.', ru: 'Сначала посмотрю, чего ждут тесты.' }],
  [/cart\.js/, { en: 'And what the cart does.', ru: 'И что делает корзина.' }],
  [/./, { en: 'One moment.', ru: 'Минуту.' }],
];

/** A program's reminders and the door's words come as the person's, too. */
const isPersons = ({ from, text }: Heard) =>
  from === 'person' &&
  text !== '' &&
  !/^<system-reminder>|The workspace (checked the|held your) answer/.test(text);

/** How the Claude program passes on what is sent while it works. */
const JOINED = /^The user sent a new message while you were working:\n(.*?)\n\nThis is how /s;

/** The buttons that improve a text send it behind the rules for it. */
const ROUGH = /^(?:Rewrite .*?\n---\n\n|Ты — РЕДАКТОР .*?"""\n)(.+?)(?:\n""")?$/s;

export function improved(message: string): string | undefined {
  const rough = ROUGH.exec(message.trim())?.[1];
  return rough && rough.slice(0, 1).toUpperCase() + rough.slice(1) + (/[.!?]$/.test(rough) ? '' : '.');
}

function* fulfil(wish: Wish, scene: Scene): Work<string> {
  try {
    return yield* wish.work(scene);
  } catch (error) {
    if (!(error instanceof Stuck)) throw error;
    return inTongue(scene.tongue)(
      'A step that I need was not allowed, so I stopped there. Ask me again whenever you like.',
      'Нужный мне шаг не разрешён, поэтому я остановился. Попросите ещё раз, когда захотите.',
    );
  }
}

export const demoMind =
  (root: string): Mind =>
  (conversation, tools) => {
    const asked = conversation.findLastIndex(isPersons);
    // Rules and quotes stand in front of what was typed.
    const said = conversation[asked]?.text ?? '';
    const typed = (JOINED.exec(said)?.[1] ?? said).trim().split('\n').at(-1) ?? '';
    if (typed.includes('@@')) return undefined;
    const tongue = /[а-я]/i.test(typed) ? 'ru' : 'en';
    const wish = Object.values(WISHES).find(({ words }) => words.test(typed));
    if (!wish) return whatICanDo(tongue);
    const studio = conversation
      .flatMap(({ text }) => /Studio folder: `([^`]+)`/.exec(text)?.[1] ?? [])
      .at(-1);
    const { mind } = createModel(root, [
      { ask: ASK, work: (hands) => fulfil(wish, { hands, tongue, studio }) },
    ]);
    const move = mind([{ from: 'person', text: ASK }, ...conversation.slice(asked + 1)], tools);
    if (typeof move !== 'object') return move;
    const about = `${conversation.at(-1)?.text.match(HELD) ?? JSON.stringify(move)}`;
    const [, remark] = REMARKS.find(([sign]) => sign.test(about)) ?? [];
    return { ...move, say: remark?.[tongue] ?? '' };
  };
