/*
 * Runs the brain from its files to prompts, routing and plans, mostly against the data that ships
 * with the program. Faults are made in temporary copies of the data folder, so the shipped files
 * stay as they are and a refusal can be checked by its words. The router's weighing is tested on
 * two small made-up domains, while its reach is measured on everyday requests with the shipped
 * signals. A change to the shipped data can therefore fail these tests without any change to the
 * code.
 */
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { tempFolder } from '../../test/temp-folder.ts';
import { activeSkillIds, assemblePrompt } from './assemble.ts';
import { buildCatalog } from './catalog.ts';
import { defaultBrainDir, loadAndValidate, loadCombos, loadSubIntents } from './loader.ts';
import { planFor } from './orchestrator.ts';
import { classify } from './router.ts';
import { suggest } from './suggest.ts';
import { collectAcceptance, normalizeChecklist } from './verifier.ts';

/**
 * Loaded once while the tests are collected, so shipped data that fails its checks stops this
 * whole file before a test runs. The tests share this object and must not change it.
 */
const brain = loadAndValidate();

/**
 * Copies the shipped folder and spoils one file in the copy: null deletes it, otherwise the first
 * place where `from` stands is replaced. If `from` is no longer in the shipped file, the copy
 * stays good and a case that expects a refusal fails.
 */
function folderWith(file: string, from: string, to: string | null): string {
  const folder = tempFolder();
  cpSync(defaultBrainDir(), folder, { recursive: true });
  const path = join(folder, file);
  if (to === null) rmSync(path);
  else writeFileSync(path, readFileSync(path, 'utf8').replace(from, to));
  return folder;
}

describe('broken data is refused by name', () => {
  // The last column is a part of the message, not the whole of it. It names the file, the field or
  // the id, so a refusal for some other reason doesn't pass.
  test.each([
    ['skills.json', '', null, '«skills.json» (ENOENT)'],
    ['skills.json', '{', '{,', 'Битый JSON в файле «skills.json»'],
    ['personal.json', '"personal"', '"agent-base"', 'должно быть «personal», а указано «agent-base»'],
    ['profiles.json', '"id": "lead"', '"id": 7', 'схемой: /items/0/id must be string'],
    ['_schema/brain.schema.json', 'Version": 1', 'Version": "1"', 'Схема мозга несовместима'],
    [
      'agents.json',
      '"grok"',
      '"other"',
      'нет в agents.json: grok; лишние в agents.json (нет в enum схемы): other',
    ],
    ['core.json', '"scope"', '"understand-first"', 'belongs to both "CORE-UNDERSTAND-FIRST" and'],
    ['doctrine.json', 'doctrine-core', 'other', 'Есть блоки: other'],
    ['combos.json', '"id": "git"', '"id": "svn"', 'нет в combos.json): git; связка без домена'],
    ['sub-intents.json', '"frontend"', '"front"', 'keep «front» (под-намерение «screen»)'],
    ['sub-intents.json', '"докер"', '"кнопка"', 'корни «кнопк» (под-намерение «screen») и «кнопка»'],
  ])('%s: %s → %s', (file, from, to, words) => {
    // Two loaders are needed to reach all the files in the table: the first reads what goes into
    // prompts, the second reads sub-intents, profiles, combos and signals. They run in order, so
    // the first to fail gives the message.
    const folder = folderWith(file, from, to);
    expect(() => [loadAndValidate(folder), loadSubIntents(folder)]).toThrow(words);
  });

  // Signals are not among KINDS, so loading the brain doesn't open their file. In the catalogue a
  // broken skills file gives an empty list, and the specialists, still listed, count 0 skills from
  // it.
  test('broken routing data leaves the prompts alone, and a broken list leaves the rest of the catalogue', () => {
    expect(loadAndValidate(folderWith('signals.json', '{', '{,'))).toEqual(brain);
    const { skills, specialists } = buildCatalog(brain, folderWith('skills.json', '{', '{,'));
    expect([skills, specialists[0]?.skillCount]).toEqual([[], 0]);
  });
});

test('a prompt holds its layers in order; only a preference can be switched off', () => {
  // This rule is switched off below by its old ids alone, so it must have at least one in the
  // shipped data. Without one its line would stay in the prompt and the check of both ids would
  // fail.
  const preference = brain.core.items.find(({ metadata }) => metadata?.type === 'preference');
  const state = {
    coreDisabled: ['CORE-NO-SECRETS', ...(preference?.legacyIds ?? [])],
    enabledProfiles: ['debugger', 'reviewer', 'constructor'],
    disabledSkills: ['reviewer-diff', 'debugger-mend'],
    personal: { claude: ' Be brief. ' },
  };
  const prompt = assemblePrompt('claude', brain, state);
  // Three profiles are enabled and two skills switched off, which leaves two skill headings. The
  // shared block stands before them because at least one of the two has a line that starts with
  // "Last check:".
  expect(prompt.match(/^# .*/gm)).toEqual([
    '# Ядро: обязательные правила',
    '# Базовые правила агента',
    '# Правила специалиста (общие)',
    '# Навык: Поиск причины',
    '# Навык: Проверка готовности',
    '# Личное правило',
  ]);
  // Both rules were asked to be off: the protected one is still there, the preference is gone.
  expect([prompt.includes('[CORE-NO-SECRETS]'), prompt.includes(`[${preference?.id}]`)]).toEqual([
    true,
    false,
  ]);
  expect(collectAcceptance(brain, activeSkillIds('claude', brain, state))).toHaveLength(6);
  // A blank text of the person's own replaces the shipped base rules and is then trimmed to
  // nothing. With no profile enabled and no personal text, the core's heading is the one left.
  expect(assemblePrompt('claude', brain, { baseRules: { claude: ' ' } }).match(/^# /gm)).toHaveLength(1);
});

test('a checklist takes texts and records, and names the place of a bad item', () => {
  // An item without an id is named by its place, C1 and C2, while a given id is kept as text. The
  // number 5 inside a record is taken as text, though a bare 5 in the list is refused below.
  expect(normalizeChecklist(['a', { text: 5 }, { id: 7, text: ' x ' }]).map(Object.values)).toEqual([
    ['C1', 'a'],
    ['C2', '5'],
    ['7', 'x'],
  ]);
  expect(() => normalizeChecklist(['a', ' '])).toThrow('#2 пустой');
  expect(() => normalizeChecklist([5])).toThrow('#1 должен быть строкой');
});

// The rows fix the router's rules: a repeated ordinary word is not enough to decide, two close
// domains lead to a question, "ё" equals "е", and a hyphen parts words. In the last row "спроси
// наставника" doesn't count as the phrase "спрос на", because a phrase needs its whole words.
test.each([
  ['', { status: 'clarify', candidates: [] }],
  ['two two', { status: 'clarify', question: expect.stringContaining('задача про «a»') }],
  ['Ёлка one спрос на', { status: 'clarify', question: expect.stringContaining('a или b?') }],
  ['ёлками two, спрос-на', { domain: 'a', secondary: ['b'], confidence: 0.63 }],
  ['елка спроси наставника', { domain: 'a', secondary: [], matched: [{ term: 'елк', weight: 3 }] }],
])('the router weighs "%s"', (text, result) => {
  const signals = { strong: ['елк'], normal: ['two'], weak: ['one'] };
  // The root "елк" is strong in the main signals and weak in the translation. The last row expects
  // it once, with the weight 3, so the stronger level wins and the two are not added.
  const among = [
    { id: 'a', title: 'A', signals, i18n: { en: { weak: ['елк'] } } },
    { id: 'b', title: 'B', signals: { strong: ['спрос на'] } },
  ];
  expect(classify(text, among)).toMatchObject(result);
});

test('one sub-intent narrows a team; two leave it whole; an action of the workspace has none', () => {
  // Gives the ids of the proposed team, or the status when no domain was chosen, so one comparison
  // serves both outcomes.
  const team = (text: string) => {
    const answer = suggest(text, brain);
    return answer.status === 'classified' ? answer.enableProfiles.map(({ id }) => id) : answer.status;
  };
  expect(team('почини кнопку входа')).toEqual(['debugger', 'frontend', 'reviewer']);
  expect(team('The login page crashes')).toEqual(['debugger', 'frontend', 'reviewer']);
  // The button and the failing request hit two sub-intents, so nobody is dropped and all six stay.
  expect(team('почини кнопку, падает запрос')).toHaveLength(6);
  expect(team('закоммить и запушь')).toBe('none');
  // A word behind 4,000 spaces is not taken into account, so the answer is a question.
  expect(team(`${' '.repeat(4000)}почини`)).toBe('clarify');
  // A plain object would find an inherited member under this name; the lookup must treat it as an
  // unknown domain.
  expect(() => planFor('constructor', '', brain)).toThrow('Неизвестный домен: «constructor»');
  // An empty brain and a blank request still give a plan: the goal gets its stand-by words and the
  // list of skills is empty.
  expect(planFor('media', ' ', {})).toMatchObject({ maxSteps: 6, task: { goal: 'не указана' }, skills: [] });
});

describe('the shipped data', () => {
  test('every specialist is in a team, and no team adds more than 5,000 tokens', () => {
    const combos = loadCombos();
    // Four characters are taken as one token, which is an estimate. The prompt with no profiles is
    // subtracted below, so the limit of 5,000 allows a team about 20,000 characters of its own.
    const weight = (enabledProfiles: readonly string[]) =>
      assemblePrompt('gpt', brain, { enabledProfiles }).length / 4;
    // Comparing sets works both ways: a profile outside every team fails, and so does a team with
    // a profile that isn't in the file.
    expect(new Set(combos.flatMap(({ profiles }) => profiles))).toEqual(
      new Set(brain.profiles.items.map(({ id }) => id)),
    );
    for (const { profiles } of combos) expect(weight(profiles) - weight([])).toBeLessThan(5000);
  });

  test('a phrase whose root has only three letters is known by its whole words', () => {
    for (const text of ['темная тема', 'база данных', 'контекстное окно'])
      expect(classify(text), text).not.toMatchObject({ candidates: [] });
  });

  // The keys must be the domain ids that `classify` returns, since the test below compares the two
  // as strings.
  const REQUESTS = {
    code: [
      'сделай выгрузку заказов по API',
      'нужен бот, который напоминает о встречах',
      'add a login endpoint',
      'покрой этот модуль тестами',
    ],
    repair: [
      'после обновления всё сломалось',
      'письма не приходят клиентам',
      'the app crashes on start',
      'сайт жутко тормозит',
      'белый экран вместо главной',
    ],
    design: [
      'подбери шрифты и цвета для сайта',
      'главная выглядит устаревшей, освежи дизайн',
      'make a mockup of the cart',
    ],
    text: [
      'переведи на английский',
      'напиши письмо арендодателю',
      'proofread my essay',
      'сократи этот абзац вдвое',
    ],
    marketing: ['как привлечь людей в новую кофейню', 'настрой рекламу для салона', 'we need more followers'],
    documents: [
      'сделай презентацию на десять минут',
      'посчитай итоги в экселе',
      'prepare the quarterly report',
    ],
    research: [
      'сравни три CRM для малого бизнеса',
      'правда ли, что кофе обезвоживает',
      'find studies on sleep',
    ],
    product: ['что включить в первую версию', 'расставь приоритеты в бэклоге', 'why is churn growing'],
    business: ['когда окупится пекарня', 'проверь договор с подрядчиком', 'build a cash flow forecast'],
    house: [
      'как расставить мебель в спальне',
      'хочу одноэтажный дом на восьми сотках',
      'plan my living room',
    ],
    media: ['смонтируй ролик из отпуска', 'нарисуй кота в шляпе', 'add subtitles to this video'],
  };

  // These phrases also hold words of other fields, such as a letter, orders or a build, yet no
  // second domain may be named.
  test.each([
    'Users get logged out every five minutes',
    'Search returns no results',
    'Заказы сохраняются дважды',
    'Не приходит письмо после регистрации',
    'find out why the build is red',
  ])('a fault told as a symptom is for the repairers: %s', (text) =>
    expect(classify(text)).toMatchObject({ domain: 'repair', secondary: [] }),
  );

  test('four of five everyday requests reach their domain, and small talk reaches none', () => {
    const all = Object.entries(REQUESTS).flatMap(([domain, texts]) =>
      texts.map((text) => ({ domain, text })),
    );
    // An answer that asks back has no domain, so it counts as missed like a wrong one.
    const missed = all.filter(
      ({ domain, text }) => (classify(text) as { domain?: string }).domain !== domain,
    );
    // There are 37 requests, and 37 / 5 is 7.4, so seven misses pass and eight fail. The message
    // lists them.
    expect(missed.length, JSON.stringify(missed)).toBeLessThanOrEqual(all.length / 5);
    // The empty list of candidates is the stricter half: a phrase that merely hints at a domain
    // fails as well.
    for (const text of [
      'привет, как дела?',
      'спасибо, договорились',
      'хочу стать лучше',
      'купил ботинки',
      'thanks, good night',
      'да, продолжай',
      'Why is the sky blue?',
      'какой файл ты поменял?',
    ])
      expect(classify(text), text).toMatchObject({ status: 'clarify', candidates: [] });
  });
});
