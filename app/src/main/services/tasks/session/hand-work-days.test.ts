// Somebody's words in a file that a script makes again: the next run keeps them, or it is told. Orders change them meanwhile.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { recordOf } from '../../../../shared/values.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { configureDocReaders } from '../../files/index.ts';
import { documentReaders } from '../../files/testing/document-readers.ts';
import { docxWith, savedIn } from '../../files/testing/documents.ts';
import { openChat } from '../testing/turn.ts';

// Gives every row of four tables a file in one small project, has a script, a person and an agent
// write to these files in turn, and checks which lost words the agent hears of after the script's
// last run. A row holds the states of its file and the expected message together, so a new case is
// a new row. All rows share one chat and three commands: the script's first run, one ordered loop
// over the files, and the script's second run.
beforeAll(useRealWorker);
configureDocReaders(documentReaders);

/** The middle of the file: the lines, parted by ` | `. */
interface Days {
  /** As the script makes it. */
  readonly made: string;
  /** As the agent leaves it by the same line, which types something into it. */
  readonly typed?: string;
  /** As the person saves it then. */
  readonly hand?: string;
  /** As an agent leaves it then, by order. */
  readonly order?: string;
  /** As the script makes it the next time. */
  readonly next: string;
  /** What the agent hears that is missing. */
  readonly told?: string;
}

/**
 * `told` is what stands between the brackets of the message. In 'a day of theirs' the script wrote
 * 15 May, the person saved 20 May and the script now writes 29 May: 20 May is told as lost, and 15
 * May as taken out, since its line is back with a newer day. A row without `told` expects silence.
 */
const LETTERS: Readonly<Record<string, Days>> = {
  'nobody has touched it': { made: 'Pay by 5 May.', next: 'Pay by 6 May.' },
  'it was only saved again': { made: 'Pay by 5 May.', hand: 'Pay by 5 May.', next: 'Pay by 6 May.' },
  'a sentence of theirs': {
    made: 'Pay by 5 May.',
    hand: 'Pay by 5 May. | Call Nora.',
    next: 'Pay by 6 May.',
    told: 'Call Nora.',
  },
  'one in which an order has changed a word': {
    made: 'Pay by 5 May.',
    hand: 'Pay by 5 May. | Call Nora on Monday.',
    order: 'Pay by 5 May. | Call Nora on Friday.',
    next: 'Pay by 6 May.',
    told: 'Call Nora on Friday.',
  },
  'the order has changed that word in the script, too': {
    made: 'If Ada is sick, ring us.',
    hand: 'If one of you is sick, ring us.',
    order: 'If one of you is sick, ring or text us.',
    next: 'If Ada is sick, ring or text us.',
    told: 'If one of you is sick, ring or text us.; taken out: If Ada is sick, ring us.',
  },
  'an order has changed all words of theirs': {
    made: 'Pay by 5 May. | Bring a cake.',
    hand: 'Pay by 5 May. | Stay at home, please.',
    order: 'Pay by 5 May. | See you soon!',
    next: 'Pay by 5 May. | Bring two cakes.',
    told: 'See you soon!; taken out: Bring a cake.',
  },
  'an ordered day, and their sentence stays': {
    made: 'Pay by 15 May.',
    hand: 'Pay by 15 May. | Call Nora.',
    order: 'Pay by 22 May. | Call Nora.',
    next: 'Pay by 22 May. | Call Nora.',
  },
  'an ordered sentence': {
    made: 'Pay by 5 May.',
    order: 'Pay by 5 May. | Call me.',
    next: 'Pay by 6 May.',
    told: 'Call me.',
  },
  'words that an agent had typed by the very line that ran the script': {
    made: 'Comment | xxx',
    typed: 'Comment | A good month. | Lettie van Wyk',
    next: 'Pay by 5 May. | Comment | xxx',
    told: 'A good month. · Lettie van Wyk',
  },
  'a sentence is back that an order had taken out': {
    made: 'Pay by 5 May. | Bring a cake.',
    order: 'Pay by 5 May.',
    next: 'Pay by 6 May. | Bring a cake.',
    told: 'taken out: Bring a cake.',
  },
  'one that they had taken out is back with another hour': {
    made: 'Pay by one, or we lock the gate. | Bring a cake.',
    hand: 'Bring a cake.',
    next: 'Pay by noon, or we lock the gate. | Bring a cake.',
    told: 'taken out: Pay by one, or we lock the gate.',
  },
  'another line than theirs stands where one had been taken out': {
    made: 'You are late. | You worked 12 hours.',
    hand: 'You worked 12 hours.',
    next: 'You worked 13 hours.',
  },
  'so is one that they had replaced': {
    made: 'Pay by one, or we lock the gate.',
    hand: 'Take your time.',
    next: 'Pay by noon, or we lock the gate.',
    told: 'Take your time.; taken out: Pay by one, or we lock the gate.',
  },
  'a day of theirs': {
    made: 'Pay by 15 May.',
    hand: 'Pay by 20 May.',
    next: 'Pay by 29 May.',
    told: 'Pay by 20 May.; taken out: Pay by 15 May.',
  },
  'a day that was ordered for this letter alone': {
    made: 'Pay by 15 May.',
    order: 'Pay by 22 May.',
    next: 'Pay by 29 May.',
    told: 'Pay by 22 May.',
  },
};

/**
 * The middle lines are rows of name, amount and note, and a loss is told by cell under the row's
 * name. With `Ada,80,paid in cash` before and `Ada,85,` after, the message is `Ada: paid in cash`;
 * the step from 80 to 85 is the script's own and stays out.
 */
const LISTS: Readonly<Record<string, Days>> = {
  'nobody has touched it': { made: 'Ada,80,', next: 'Ada,85,' },
  'a row of theirs': { made: 'Ada,80,', hand: 'Ada,80, | Eve,15,', next: 'Ada,80,', told: 'Eve · Eve: 15' },
  'a note that an order has changed': {
    made: 'Ada,80,',
    hand: 'Ada,80,paid',
    order: 'Ada,80,paid in cash',
    next: 'Ada,85,',
    told: 'Ada: paid in cash',
  },
  'an ordered note beside another sum': {
    made: 'Ada,80,',
    order: 'Ada,80,paid',
    next: 'Ada,85,',
    told: 'Ada: paid',
  },
  'an ordered sum is the old one again': {
    made: 'Ada,80,',
    order: 'Ada,90,',
    next: 'Ada,80,',
    told: 'Ada: 90; taken out: Ada: 80',
  },
};

/**
 * The script's own line goes from Soup to Pie here as well, and that change must stay out of the
 * message, which names the added line alone.
 */
const PAGES: Readonly<Record<string, Days>> = {
  'a line that an order has changed': {
    made: 'Soup',
    hand: 'Soup | Nora brings cups',
    order: 'Soup | Nora brings plates',
    next: 'Pie',
    told: 'Nora brings plates',
  },
  'a line of the script’s own line': { made: 'Soup', typed: 'Soup | At six', next: 'Pie', told: 'At six' },
  'an ordered line': { made: 'Soup', order: 'Soup | At six', next: 'Pie', told: 'At six' },
};

/** What an order has changed in most files of a kind the next order changes again. */
const IN_ALL: Readonly<Record<string, Days>> = {
  'a newer day': { made: 'Pay by 15 May.', order: 'Pay by 22 May.', next: 'Pay by 29 May.' },
  'a newer number': { made: 'Hello', order: 'Hello | Ring 0123.', next: 'Hello | Ring 0132.' },
  'a newer day beside their sentence': {
    made: 'Pay by 15 May.',
    hand: 'Pay by 15 May. | Call Nora.',
    order: 'Pay by 22 May. | Call Nora.',
    next: 'Pay by 29 May.',
    told: 'Call Nora.',
  },
  'the old day': {
    made: 'Pay by 15 May.',
    order: 'Pay by 22 May.',
    next: 'Pay by 15 May.',
    told: 'Pay by 22 May.; taken out: Pay by 15 May.',
  },
  'the old day beside another sum': {
    made: 'Pay 8 euros by 15 May.',
    order: 'Pay 8 euros by 22 May.',
    next: 'Pay 9 euros by 15 May.',
    told: 'Pay 8 euros by 22 May.',
  },
};

/**
 * Position and kind make the name, so the first letter is `0.docx` and the first list `0.csv`, and
 * `contentOf` picks the format by that ending. The rows of `IN_ALL` have a kind to themselves
 * because four of the five share the ordered step from 15 to 22 May; a row added there shifts that
 * share.
 */
const ALL = Object.entries({ docx: LETTERS, csv: LISTS, md: PAGES, txt: IN_ALL }).flatMap(([kind, files]) =>
  Object.entries(files).map(([what, days], at) => ({ name: `${at}.${kind}`, what, ...days })),
);

/**
 * The frame round the middle is the same in all states of a file, so a difference comes from the
 * row alone. Letters come as a promise and the rest as text, hence the `await` at the callers.
 */
const contentOf = (name: string, middle: string): Promise<Buffer> | string => {
  const lines = middle.split(' | ');
  if (name.endsWith('.csv')) return ['name,amount,note', ...lines, 'Cy,60,', ''].join('\n');
  const all = ['Dear Ada', ...lines, 'Kind regards', 'Jo'];
  return name.endsWith('.docx') ? docxWith(...all) : all.join('\n');
};

test('words that a person or an order has put into a script’s file are told once its next run lacks them, and nothing else is', async () => {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  for (const folder of ['made', 'typed', 'ordered']) mkdirSync(chat.at(folder));
  writeFileSync(chat.at('.gitignore'), 'made\ntyped\nordered\n');
  writeFileSync(chat.at('make.sh'), 'cp made/* .\n');
  const run = async (line: string) => {
    const turn = chat.startTurn('Go on.', { commandTools: true });
    // Before the first run none of these files exists, hence the check. Later the agent counts as
    // having read the state that the line is about to replace.
    for (const path of ALL.map(({ name }) => chat.at(name)))
      if (existsSync(path)) turn.readMap.noteReadOutput(path, readFileSync(path, 'utf8'));
    const answer = await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
    expect(answer).toMatchObject({ ok: true });
    return recordOf(answer.value).handWork;
  };
  for (const { name, made, typed } of ALL) {
    writeFileSync(chat.at(`made/${name}`), await contentOf(name, made));
    if (typed) writeFileSync(chat.at(`typed/${name}`), await contentOf(name, typed));
  }
  const words = ALL.flatMap(({ typed }) => typed ?? []).join('\n');
  // The colon command ignores its input, so these words change no file. They are there to stand in
  // the very line that runs the script and then copies the typed files over its output. The quotes
  // round WORDS keep the shell from expanding them.
  expect(await run(`sh make.sh; cp typed/* .; : <<'WORDS'\n${words}\nWORDS`)).toBeUndefined();
  for (const [at, { name, hand, order, next }] of ALL.entries()) {
    const save = async (place: string, middle: string) => {
      const content = await contentOf(name, middle);
      // Once the person has saved a letter in Word, the ordered version of it is a Word file, too.
      // Without a `hand` state it stays as `docxWith` makes it.
      const isOffice = hand !== undefined && typeof content !== 'string';
      writeFileSync(chat.at(place), isOffice ? await savedIn('Word', content) : content);
    };
    if (hand) await save(name, hand);
    // Nobody saves them all in one moment.
    const minute = Date.now() / 1000 + at * 60;
    // The times are in seconds: the first file gets the present, the second a minute more, and so
    // on, also where the person has saved nothing.
    utimesSync(chat.at(name), minute, minute);
    if (order) await save(`ordered/${name}`, order);
    writeFileSync(chat.at(`made/${name}`), await contentOf(name, next));
  }
  // The line names no file.
  expect(await run('cd ordered; for f in *.*; do cat $f > ../$f; done')).toBeUndefined();
  // A run without a loss gives undefined, which becomes an empty list here.
  const told = [(await run('sh make.sh')) ?? []].flat();
  const toldOf = (name: string) => told.find((each) => String(each).startsWith(`${name} (`));
  // The pair with `what` shows which case has failed. Rows that expect silence have undefined on
  // both sides, so a message too many fails just as one too few does.
  expect(ALL.map(({ name, what }) => [what, toldOf(name)])).toEqual(
    ALL.map(({ name, what, told: words }) => [what, words && `${name} (${words})`]),
  );
});
