// What a person has done by hand in a file that a script makes again.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Paragraph, TextRun } from 'docx';
import { Workbook } from 'exceljs';
import { beforeAll, expect, test, vi } from 'vitest';
import { recordOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { copiesOf } from '../../edits/kept-copies.ts';
import { replacedDir } from '../../edits/provider-edits.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { configureDocReaders } from '../../files/index.ts';
import { documentReaders } from '../../files/testing/document-readers.ts';
import { docxWith, savedIn } from '../../files/testing/documents.ts';
import { openChat } from '../testing/turn.ts';

// Has a script write a file, lets a person or an agent work in it, runs the script again and
// checks two channels: `handWork` in the answer to the command, which the agent reads, and the
// status sent at the end of the turn, which the person reads below the answer. `twoDays` plays a
// fixed sequence with a new turn for each run, while `projectWith` leaves the order of saves and
// answers to the test. What counts as a loss depends on what went before in the same project, so
// steps within a test can't be moved or dropped singly.
beforeAll(useRealWorker);
configureDocReaders(documentReaders);

/**
 * Some formats are built asynchronously and others at once, so callers await the result in either
 * case.
 */
type Write = (lines: readonly string[]) => Promise<Uint8Array | string> | Uint8Array | string;
/**
 * The first line goes in as plain text and the others as paragraphs. A leading `!` makes its
 * paragraph bold and stays part of the text, which lets a test change the look of a line as well
 * as its words.
 */
const letter: Write = ([first = '', ...lines]) =>
  docxWith(
    first,
    ...lines.map(
      (line) => new Paragraph({ children: [new TextRun({ text: line, bold: line.startsWith('!') })] }),
    ),
  );
const page: Write = (lines) => lines.join('\n');
/** As Excel saves one in Denmark. */
const ansi: Write = (lines) => Buffer.from(['Søren', ...lines].join('\n'), 'latin1');
/** As Python writes one, with the time at which it did. */
const mail: Write = (lines) =>
  `Subject: =?utf-8?q?Gr=C3=BC=C3=9Fe?=\nDate: ${new Date().toISOString()}\nContent-Transfer-Encoding: base64\n\n${Buffer.from(lines.join('\n')).toString('base64')}\n`;

/**
 * The 900,000 bytes become 1,200,000 characters of base64, broken after every 76 as mail programs
 * do it. That makes the attachment far larger than the text beside it, and as it is built once, it
 * is the same in each draft.
 */
const SCAN = Buffer.alloc(900_000, 'a scan').toString('base64').replace(/.{76}/g, '$&\n');
const mailWithScan: Write = (lines) =>
  `Subject: Bill\nContent-Type: multipart/mixed; boundary="part"\n\n--part\nContent-Type: text/plain; charset="utf-8"\n\n${lines.join('\n')}\n--part\nContent-Type: application/pdf; name="bill.pdf"\nContent-Transfer-Encoding: base64\n\n${SCAN}\n--part--\n`;

/** The person opens a letter in an office program, and a text in an editor. */
const byHand = async (name: string, content: Uint8Array | string) =>
  name.endsWith('.docx') ? savedIn('LibreOffice', content as Uint8Array) : content;

/** A script writes the file, the person works in it, and the next day the script writes it again. */
async function twoDays(name: string, write: Write, states: readonly (readonly string[])[]) {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('make.sh'), `cat next > ${name}\n`);
  // The first entry is the script's state on day 0, the second the person's, and the rest are the
  // script's again. `[LETTER, mine, next]` thus means two runs, with `LETTER` and then `next`, and
  // the person's save between them.
  const [first = [], mine = [], ...others] = states;
  const told: unknown[] = [];
  const runs = [first, ...others].entries();
  for (const [day, lines] of runs) {
    writeFileSync(chat.at('next'), await write(lines));
    // This compares the arrays themselves and not their words. Passing the same array twice means
    // that the person never opened the file; a copy with equal words means that they saved it
    // without a change, which for a letter still gives the bytes of another program.
    if (day === 1 && mine !== first) writeFileSync(chat.at(name), await byHand(name, await write(mine)));
    const turn = chat.startTurn(`Run the script for day ${day}.`, { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    // A run that changes no file would make the checks on silence worthless, so each day has to
    // report one applied file.
    expect(answer).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
    const send = vi.fn(() => true);
    // The status goes out after the command and within the same turn, and the spy keeps what would
    // stand below the answer.
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    const { handWork, keptIn } = recordOf(answer.value);
    told.push({ handWork, isKept: keptIn !== undefined, below: JSON.stringify(send.mock.calls) });
  }
  // Day 0 has nothing to lose and is left out, so the first entry is the run right after the
  // person's save.
  return told.slice(1) as { handWork?: string[]; isKept: boolean; below: string }[];
}

/** A project whose `make.sh` writes the file anew, as it lies in `next`. */
function projectWith(name: string) {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('make.sh'), `cat next > ${name}\n`);
  /** What an agent hears of each line of one answer, and what the person reads below that. */
  async function answer(...lines: readonly string[]) {
    // All lines of one answer share this turn, and the status is sent once after the last of them.
    // A loss that a later line makes good can therefore be heard by the agent and still be absent
    // below.
    const turn = chat.startTurn('Go on.', { commandTools: true });
    const heard: unknown[] = [];
    for (const line of lines) {
      // An earlier line may have changed the file or the script, so both are noted as read anew
      // before each line.
      for (const read of [name, 'make.sh'])
        if (existsSync(chat.at(read)))
          turn.readMap.noteReadOutput(chat.at(read), readFileSync(chat.at(read), 'utf8'));
      const call = { executable: 'sh', argv: ['-c', line], cwd: chat.root };
      const given = await turn.call('command', call);
      expect(given).toMatchObject({ ok: true });
      heard.push(recordOf(given.value).handWork);
    }
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    return { heard, below: JSON.stringify(send.mock.calls) };
  }
  /** As this program saves it. */
  const save = async (path: string, program: string, ...lines: readonly string[]) =>
    writeFileSync(chat.at(path), await savedIn(program, (await letter(lines)) as Uint8Array));
  /** The same once `next` holds these lines. */
  async function hear(line: string, ...lines: readonly string[]) {
    // `next` is saved as Python saves it, so the script's output carries that program's marks
    // whatever the person has used for the letter itself. A test that needs another program calls
    // `save` and `answer` directly.
    await save('next', 'Python', ...lines);
    return (await answer(line)).heard[0];
  }
  return { ...chat, answer, save, hear };
}

const MAKE = 'sh make.sh';

/** Nobody hears a word. */
const SILENCE = { handWork: undefined, isKept: false, below: expect.not.stringContaining('replaced') };

const LETTER = ['Dear Ada', 'Please pay by 5 May', 'Bring a cake'];

test.each<[string, string, Write]>([
  ['letter.docx', 'a letter', letter],
  ['mail.eml', 'a mail draft', mail],
  ['bill.eml', 'a draft with a large attachment', mailWithScan],
  ['menu.md', 'a page', page],
  ['list.csv', 'a list in another encoding', ansi],
])(
  '%s: that a script writes %s anew in which the person has worked is told unless it keeps their work',
  async (name, _, write) => {
    const next = ['Dear Ada', 'Please pay by 6 May', 'Bring a cake'];
    const mine = [...LETTER, 'PS: Call Nora'];
    // A loss has three signs together: the agent hears the words, a copy of the replaced file is
    // kept, and the file is named below the answer.
    const told = (missing: string) => ({
      handWork: [`${name} (${missing})`],
      isKept: true,
      below: expect.stringContaining(name),
    });
    // The day moves from 5 to 6 May in the same run, but that line was the script's own, so just
    // the added line is told.
    expect(await twoDays(name, write, [LETTER, mine, next])).toEqual([told('PS: Call Nora')]);
    // The person's version ends after the second line. The script then writes the cake line again,
    // which is told as taken out: the loss is their deletion, not a text.
    expect(await twoDays(name, write, [LETTER, LETTER.slice(0, 2), next])).toEqual([
      told('taken out: Bring a cake'),
    ]);
    // What the script has kept is missed once it drops that, and then no more.
    expect(await twoDays(name, write, [LETTER, mine, [...next, 'PS: Call Nora'], next, LETTER])).toEqual([
      SILENCE,
      told('PS: Call Nora'),
      SILENCE,
    ]);
    // Nobody has worked in it, or somebody has only saved it.
    expect(await twoDays(name, write, [LETTER, LETTER, next, LETTER, next, mine])).toEqual(
      Array(4).fill(SILENCE),
    );
    // The spread gives a new array with the same words. `twoDays` therefore does save the file by
    // hand, unlike in the case above, where `LETTER` itself is passed twice.
    expect(await twoDays(name, write, [LETTER, [...LETTER], next])).toEqual([SILENCE]);
  },
);

// The person's save comes before day 1, and the script writes `kept` on days 1 and 2 and `LETTER`
// on day 3. Day 2 brings no new words, and it must not make the program forget that the PS was
// once the person's: day 3 still has to tell it.
test('what a script has kept is missed, too, after a run that has made the very same letter again', async () => {
  const kept = [...LETTER, 'PS: Call Nora'];
  const [, again, lost] = await twoDays('letter.docx', letter, [LETTER, kept, kept, kept, LETTER]);
  expect(again).toEqual(SILENCE);
  expect(lost?.handWork).toEqual(['letter.docx (PS: Call Nora)']);
});

test('what a script writes is its own also in the line that has changed the script, whose words name the letter', async () => {
  const { hear } = projectWith('letter.docx');
  // This appends a shell comment to `make.sh`, which changes nothing in what the script does but
  // puts the name of the letter into the agent's line. That name must not make the output of the
  // script's run in the same line count as the agent's own text.
  const edit = "p.write_text(p.read_text() + '# letter.docx')";
  const line = `python3 - <<'PY'\nfrom pathlib import Path\np = Path('make.sh')\n${edit}\nPY\n${MAKE}`;
  const heard: unknown[] = [];
  // The runs give the letter without, with and again without the cake. If the second state were
  // taken for the agent's work, the third run would report the cake as lost.
  for (const [run, ...rest] of [[MAKE], [line, 'Bring a cake'], [MAKE]] as const)
    heard.push(await hear(run, 'Dear Ada', ...rest));
  expect(heard).toEqual([undefined, undefined, undefined]);
});

test('a letter that the person has deleted is told when the script makes it again, and none that its agent has', async () => {
  const chat = openChat('auto');
  writeFileSync(
    chat.at('make.sh'),
    'mkdir -p out; for n in ada bo cy; do echo Dear $n $1 > out/$n.md; done; echo $1 | tee out/all.csv > out/all.txt\n',
  );
  const run = async (line: string, next?: string, order = 'Put in the new day.') => {
    const turn = chat.startTurn(order, { commandTools: true });
    // The line is split at spaces and started without a shell, so quotes, pipes or `&&` can't be
    // used in it.
    const call = (given: string) => {
      const [executable = '', ...argv] = given.split(' ');
      return turn.call('command', { executable, argv, cwd: chat.root });
    };
    const answer = await call(line);
    // The second command belongs to the same turn and so comes before the status. Without one, the
    // first answer is checked twice.
    expect([answer, next ? await call(next) : answer]).toMatchObject([{ ok: true }, { ok: true }]);
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    const below = JSON.stringify(send.mock.calls);
    // The flag is about `out/bo.md` alone. For another file that is back it stays false, as with
    // `out/all.txt` further down.
    return [recordOf(answer.value).handWork, below.includes(t('main.tasks.isBack', { files: 'out/bo.md' }))];
  };
  expect(await run('sh make.sh Friday')).toEqual([undefined, false]);
  rmSync(chat.at('out/bo.md'));
  const told = [['out/bo.md (the user had deleted it)'], true];
  // The agent hears that the letter is back and deletes it within the same answer, so nothing is
  // left to tell the person.
  expect(await run('sh make.sh Sunday', 'rm out/bo.md')).toEqual([told[0], false]);
  // The agent's own `rm` doesn't replace the person's deletion: when the script makes the letter
  // once more, both are told again.
  expect(await run('sh make.sh Thursday')).toEqual(told);
  // Now they want it back.
  rmSync(chat.at('out/bo.md'));
  const order = 'Please copy the letter to Ada as bo.md';
  // Here the letter is back by an order that names it, and that ends the earlier deletion.
  expect(await run('cp out/ada.md out/bo.md', undefined, order)).toEqual([undefined, false]);
  rmSync(chat.at('out/all.txt'));
  expect(await run('sh make.sh Saturday')).toEqual([['out/all.txt (the user had deleted it)'], false]);
  // The agent itself moves the letter away, so its return on Monday is no deletion of the person's
  // that was undone.
  await run('mv out/bo.md out/sent.md');
  expect(await run('sh make.sh Monday')).toEqual([undefined, false]);
  // Now the person has removed the letters all at once instead of one among several. The three
  // that the script makes again are not told.
  for (const name of ['ada', 'bo', 'cy', 'sent']) rmSync(chat.at(`out/${name}.md`));
  expect(await run('sh make.sh Tuesday')).toEqual([undefined, false]);
});

test('of a letter whose past nobody knows it is told that another program writes it than the office program that saved it', async () => {
  const { answer, save } = projectWith('letter.docx');
  const run = async (program: string, ...lines: string[]) => {
    await save('next', program, ...lines);
    return (await answer(MAKE)).heard[0];
  };
  await save('letter.docx', 'Word', 'Dear Ada', 'See you on 5 May.');
  // It opens the letter and puts the new day into it.
  expect(await run('Word', 'Dear Ada', 'See you on 6 May.')).toBeUndefined();
  // The letter keeps the marks of Word through both runs, so each looks like the same document
  // with a new day in it, and nobody hears of the day that went.
  expect(await run('Word', 'Dear Ada', 'See you on 7 May.')).toBeUndefined();
  // The change of program is the sign here. The message is the bare name, without words in
  // brackets. In the next run Python replaces what Python wrote, and even a wholly new text is
  // silent.
  expect(await run('Python', 'Dear Ada')).toEqual(['letter.docx']);
  expect(await run('Python', 'Dear Bo', 'Stay at home.')).toBeUndefined();
});

test('of a list whose past nobody knows nothing stands below the answer once its agent has put all of it back', async () => {
  const { answer, at } = projectWith('stones.xlsx');
  // Each row is split at spaces into cells, so `N3 loose written` fills the column `done` and `M7
  // loose` leaves it empty.
  const list = async (name: string, program: string, ...rows: string[]) => {
    const book = new Workbook();
    book.addWorksheet('Stones').addRows([['Grave', 'Result', 'done'], ...rows.map((row) => row.split(' '))]);
    const bytes = new Uint8Array(await book.xlsx.writeBuffer());
    writeFileSync(at(name), await savedIn(program, bytes));
  };
  // The script's list drops the row A1 and the word `written`, and adds B2. The second line of the
  // same answer then puts in the rows given here, and what counts is the state after both.
  const below = async (...rows: string[]) => {
    await list('stones.xlsx', 'LibreOffice', 'N3 loose written', 'M7 loose', 'A1 firm');
    await list('next', 'Python', 'B2 loose', 'N3 loose', 'M7 loose');
    await list('mended', 'Python', ...rows);
    return (await answer(MAKE, 'cat mended > stones.xlsx')).below;
  };
  // These rows hold everything of the person's beside the script's new B2. In the next check just
  // `written` is absent from N3, and one cell is enough for the list to be named.
  expect(await below('B2 loose', 'N3 loose written', 'M7 loose', 'A1 firm')).not.toContain('stones.xlsx');
  expect(await below('B2 loose', 'N3 loose', 'M7 loose', 'A1 firm')).toContain('stones.xlsx');
});

test('a release script that dates the heading of a page takes away nothing that the person has typed there', async () => {
  const { at, answer } = projectWith('CHANGES.md');
  // In the shell's double quotes `$1` becomes the release, while the `$` before the slash stays as
  // it is and marks the end of the line for sed.
  writeFileSync(at('release.sh'), 'sed -i "s/^## Unreleased$/## $1 (May)/" CHANGES.md\n');
  const releases = ['1.0', '1.1', '1.2'];
  const heard: unknown[] = [];
  let before = '';
  for (const release of releases) {
    // Each round puts a new open section above the pages so far. Release 1.1 thus starts with `##
    // Unreleased` over `## 1.0 (May)`, and the script has to turn the first heading alone. The
    // heading it replaces was typed by the person, yet it must not be told as lost.
    writeFileSync(at('CHANGES.md'), `## Unreleased\n\n- New in ${release}\n\n${before}`);
    heard.push((await answer(`bash release.sh ${release}`)).heard);
    before = readFileSync(at('CHANGES.md'), 'utf8');
  }
  expect([heard, before.match(/^## .*/gm)]).toEqual([
    releases.map(() => [undefined]),
    ['## 1.2 (May)', '## 1.1 (May)', '## 1.0 (May)'],
  ]);
});

test('of the person’s own letter that an agent’s own line writes anew it hears which words are missing', async () => {
  const { save, hear } = projectWith('letter.docx');
  await save('letter.docx', 'LibreOffice', 'Dear Ada', 'Ring Bo first.');
  const told = ['letter.docx (Ring Bo first.)'];
  // The greeting is in both versions and the sentence about Monday is new, so the one line that is
  // gone makes up the whole message.
  expect(await hear('cat next > letter.docx', 'Dear Ada', 'We come on Monday.')).toEqual(told);
});

test.each([false, true])(
  'an order for one word of a letter that the person has saved tells nobody that it was written anew, but a new letter in its place does (made by an agent: %s)',
  async (isByAgent) => {
    const { answer, save } = projectWith('letter.docx');
    const below = async (program: string, ...lines: string[]) => {
      await save('next', program, ...lines);
      return (await answer('cat next > letter.docx')).below;
    };
    // In one of the two cases the letter begins as an agent's work and is saved by the person
    // afterwards; in the other it is theirs from the start. Both have to end alike.
    if (isByAgent) await below('Python', 'Dear Ada', 'It begins at six.');
    const theirs = ['Dear Ada', 'It begins at seven.'];
    await save('letter.docx', 'Word', ...theirs);
    // The new version carries the marks of Word like the one it replaces, and one word differs:
    // seven has become eight. That passes for an edit of their letter.
    expect(await below('Word', 'Dear Ada', 'It begins at eight.')).not.toContain('letter.docx');
    await save('letter.docx', 'Word', ...theirs);
    // Another program, no greeting and a single line: this is a new letter in the place of theirs,
    // and the person has to read of it.
    expect(await below('Python', 'At eight.')).toContain('letter.docx');
  },
);

test.each([
  ['a script that doesn’t name itself, and saved by such a program', '', ''],
  ['a script that doesn’t name itself, and saved in Word', '', 'Word'],
  ['Python, and saved by a program that doesn’t name itself', 'Python', ''],
  ['Python, and saved in Word', 'Python', 'Word'],
])(
  'an agent may change its own words beside those of the person, and hears of theirs alone: made by %s',
  async (_, maker, persons) => {
    const { answer, save } = projectWith('letter.docx');
    const write = async (...lines: string[]) => {
      await save('next', maker, ...lines);
      // `cat` has a file to read and so ignores the text passed to it. That text just puts the new
      // words into the agent's line, as if the agent had typed them there.
      return answer(`cat next > letter.docx <<'TEXT'\n${lines.join('\n')}\nTEXT`);
    };
    const silent = { heard: [undefined], below: expect.not.stringContaining('letter.docx') };
    const [locks, river] = ['3 May: locks 4, 5 and 6', '3 May: down the river'] as const;
    expect(await write('To the club', locks, 'Bring some tea')).toEqual(silent);
    await save('letter.docx', persons, 'To the club', locks, 'The tea is ours');
    // The person's sentence about the tea stays, and the line about the locks, which the agent had
    // written itself, makes way for the river. Its own words are the agent's to change, so nobody
    // hears of it.
    expect(await write('To the club', river, 'The tea is ours')).toEqual(silent);
    await save('letter.docx', persons, 'Dear club', river, 'The tea is ours');
    expect(await write('Dear club', '3 May: fishing', 'The tea is ours')).toEqual(silent);
    // Now the sentence about the tea goes, too. It is told alone, although the person's save had
    // also changed the greeting, because `Dear club` is still there.
    const { heard } = await write('Dear club', '3 May: fishing');
    expect(heard).toEqual([['letter.docx (The tea is ours)']]);
  },
);

test('once an agent has brought back the person’s letter and changed in it only what was ordered, nothing stands below the answer', async () => {
  const { answer, save, at } = projectWith('letter.docx');
  // The script now reads from `made`, which leaves `next` free for the version that the agent
  // brings back.
  writeFileSync(at('make.sh'), 'cat made > letter.docx\n');
  await save('made', 'Python', 'Dear Ada', 'Pay 40 euros within 28 days.');
  await answer(MAKE);
  await save('letter.docx', 'Word', 'Dear Ada', 'Pay 45 euros within 28 days.');
  await save('made', 'Python', 'Dear Ada', 'Pay 40 euros within 30 days.');
  // This joins both changes: the 45 euros that the person had put in and the 30 days that were
  // ordered. The script's run alone would bring back 40 euros, and the second line of the answer
  // makes that good before the status is sent.
  await save('next', 'Word', 'Dear Ada', 'Pay 45 euros within 30 days.');
  expect((await answer(MAKE, 'cat next > letter.docx')).below).not.toContain('letter.docx');
  // In all letters at once, without their names.
  await save('letter.docx', 'Word', 'Dear Ada', 'Pay 45 euros within 21 days.');
  // The pattern matches just `letter.docx`, since the other files have no ending. `next` still
  // says 45 euros within 30 days, so against the 21 days that the person has saved nothing but the
  // term changes.
  const inAll = 'for each in *.docx; do cat next > $each; done';
  expect((await answer(inAll)).below).not.toContain('letter.docx');
});

test('a sentence that one answer adds to a letter after its program’s run takes away nothing of what the run before had written', async () => {
  const { answer, save } = projectWith('letter.docx');
  const bill = ['Dear bakery', 'Used: 632 kWh', 'To pay: 23 euros'];
  await save('letter.docx', 'Python', 'Dear bakery', 'Used: 37825 kWh', 'To pay: 12920 euros');
  await save('next', 'Python', ...bill);
  // The added version repeats the bill of the script's run and puts one sentence below it. The
  // figures from before, such as 37825 kWh, went with that run and must not be laid to the second
  // line.
  await save('added', 'Python', ...bill, 'We are sorry for the wrong bill.');
  const { heard, below } = await answer(MAKE, 'cat added > letter.docx');
  expect(heard).toEqual([undefined, undefined]);
  expect(below).not.toContain('letter.docx');
});

test('what a script has written in the person’s terminal is no handwork, but a page that they have saved since is', async () => {
  const chat = openChat('auto');
  const files = ['chart.pdf', 'notes.md', 'sums.csv'];
  // `printf` turns `%%` into one percent sign, so the first file begins with `%PDF` and ends with
  // `%%EOF`. `tee` writes the notes and passes the same text on to the list.
  writeFileSync(
    chat.at('make.sh'),
    'printf "%%PDF $1 %%%%EOF" > chart.pdf; echo $1 | tee notes.md > sums.csv\n',
  );
  const run = async (day: string) => {
    const turn = chat.startTurn('Run the script.', { commandTools: true });
    const call = { executable: 'sh', argv: ['make.sh', day], cwd: chat.root };
    const answer = await turn.call('command', call);
    expect(answer).toMatchObject({ ok: true, value: { appliedFiles: files.length } });
    const { handWork, replacedFiles } = recordOf(answer.value);
    return { handWork, replacedFiles };
  };
  // The script runs outside any turn here, as when the person starts it themselves. The files then
  // differ from what the agent's last run left, though nobody has typed in them.
  const inTerminal = (day: string) => execFileSync('sh', ['make.sh', day], { cwd: chat.root });
  for (const day of ['Monday', 'Tuesday']) {
    inTerminal(`${day} morning`);
    // `toEqual` takes undefined properties for absent ones, so the empty object means neither lost
    // words nor replaced files.
    expect([day, await run(day)]).toEqual([day, {}]);
  }
  inTerminal('Wednesday morning');
  writeFileSync(chat.at('notes.md'), 'Wednesday morning\nCall Nora\n');
  const later = Date.now() / 1000 + 60;
  // The page gets a time a minute ahead, which sets it apart from the files that the script wrote
  // in the same run. That and the added line make it the person's.
  utimesSync(chat.at('notes.md'), later, later);
  expect(await run('Wednesday')).toMatchObject({ handWork: [expect.stringContaining('Call Nora')] });
});

test('a letter that the person has had the script make themselves isn’t told, before an agent’s first run or later, but what they write into it is', async () => {
  const { hear, save, at } = projectWith('letter.docx');
  for (const day of ['1 May', '2 May', '3 May']) {
    // Saving as Python stands for the person's own run of the script. It is done before the
    // agent's first run and again before the two later ones, each time with a text that the agent
    // has not seen.
    await save('letter.docx', 'Python', 'Dear Ada', `The evening before ${day}`);
    expect([day, await hear(MAKE, 'Dear Ada', day)]).toEqual([day, undefined]);
  }
  expect(existsSync(at('letter.docx'))).toBe(true);
  await save('letter.docx', 'Word', 'Dear Ada', '3 May', 'Call Nora');
  // `3 May` goes as well, but that was the script's line. The note that was typed in Word is what
  // is told.
  expect(await hear(MAKE, 'Dear Ada', '4 May')).toEqual(['letter.docx (Call Nora)']);
});

test('what a script has kept of an order is missed, too, once it drops that, and an agent’s own line may drop their words', async () => {
  const { hear, save } = projectWith('letter.docx');
  await hear(MAKE, 'See you on Monday.');
  // The loop names no letter, and it adds the cake by order. The next run has that line by itself,
  // so nothing is lost until the run for Friday drops it.
  await hear('for name in *.docx; do cat next > "$name"; done', 'See you on Monday.', 'Bring a cake.');
  expect(await hear(MAKE, 'See you on Tuesday.', 'Bring a cake.')).toBeUndefined();
  expect(await hear(MAKE, 'See you on Friday.')).toEqual(['letter.docx (Bring a cake.)']);
  await save('letter.docx', 'Word', 'See you on Friday.', 'Call Nora');
  expect(await hear('cat next > letter.docx', 'See you on Sunday.')).toEqual(['letter.docx (Call Nora)']);
  // The note was told with the answer before, and Sunday was the agent's own text, so neither is
  // told now. The script's run after this does tell Monday, which by then is an ordered text that
  // its output lacks.
  expect(await hear('cat next > letter.docx', 'See you on Monday.')).toBeUndefined();
  expect(await hear(MAKE, 'See you on Friday.')).toEqual([expect.stringContaining('on Monday.')]);
});

test('a day that an order has changed in the letters and in their script is not missed at the next order for another day', async () => {
  const { hear } = projectWith('letter.docx');
  const inAll = 'for name in *.docx; do cat next > "$name"; done';
  await hear(MAKE, 'Pay by 15 May.');
  expect(await hear(inAll, 'Pay by 22 May.')).toBeUndefined();
  // The script's own day has moved from 15 to 29 May, which passes for the next order, so the
  // ordered 22 May isn't missed.
  expect(await hear(MAKE, 'Pay by 29 May.')).toBeUndefined();
  expect(await hear(inAll, 'Pay by 5 June.')).toBeUndefined();
  // This time the script writes 29 May, the same day as in its last run. It has learned nothing of
  // 5 June, so that order is lost and has to be told.
  expect(await hear(MAKE, 'Pay by 29 May.')).toEqual([expect.stringContaining('Pay by 5 June.')]);
});

test('once what a run has dropped is back, by a later answer and with a new day in it, the next run’s loss is told as well', async () => {
  const { hear, save } = projectWith('letter.docx');
  await hear(MAKE, 'Pay 40 euros by 15 May.');
  await save('letter.docx', 'Word', 'Pay 40 euros whenever you like.');
  expect(await hear(MAKE, 'Pay 50 euros by 15 June.')).toHaveLength(1);
  // The person's `whenever you like` is back, but with 50 euros in place of their 40. It must
  // still count as their words, or the next run would drop them in silence.
  expect(await hear('cat next > letter.docx', 'Pay 50 euros whenever you like.')).toBeUndefined();
  expect(await hear(MAKE, 'Pay 50 euros by 22 June.')).toEqual([expect.stringContaining('whenever')]);
  // Nothing has put the words back since the last run, so there is nothing more to lose and the
  // loss isn't told a second time.
  expect(await hear(MAKE, 'Pay 60 euros by 22 July.')).toBeUndefined();
});

test('what an agent has typed by one line with the script’s run is missed also in a letter that none had written before', async () => {
  const { hear, save } = projectWith('letter.docx');
  await save('letter.docx', 'Word', 'Dear Ada', 'Comment', 'xxx');
  // Both commands of this line copy the same `next`, so the letter ends with the agent's comment.
  // The later run has `xxx` in that place again, which shows that the comment never was the
  // script's.
  await hear('sh make.sh; cat next > letter.docx', 'Dear Ada', 'Comment', 'A good month.');
  expect(await hear(MAKE, 'Dear Ada', 'Pay by 5 May.', 'Comment', 'xxx')).toEqual([
    expect.stringContaining('A good month.'),
  ]);
});

test('what a line gives to the script is no work in the file that the script makes of it', async () => {
  const { answer, at } = projectWith('menu.md');
  writeFileSync(at('make.sh'), '(echo "$1"; cat dishes.txt) > menu.md\n');
  // The dishes stand in the agent's line, but they reach the menu through `dishes.txt` and the
  // script. The first answer gives `For 2 guests` with two dishes, the second `For 1 guests` with
  // the pie alone.
  const make = (...dishes: string[]) =>
    `printf '${dishes.join('\\n')}\\n' > dishes.txt; sh make.sh 'For ${dishes.length} guests' && cat menu.md`;
  expect((await answer(make('Tomato soup', 'Plum pie'))).heard).toEqual([undefined]);
  // `Tomato soup` is gone from the menu because the script was given a shorter list. It must not
  // be told as text that the agent had typed into the file.
  expect((await answer(make('Plum pie'))).heard).toEqual([undefined]);
});

test('the words of a script that the same line has written are the script’s', async () => {
  const { answer } = projectWith('menu.md');
  // The line writes a script that holds the words, and the menu gets them when that script runs.
  // The first case does both in one line, the second in two, and there the dropped cup is silent,
  // too.
  const make = (...lines: string[]) => `echo 'printf "${lines.join('\\n')}" > menu.md' > menu.sh`;
  expect((await answer(`${make('On Monday soup', 'Bring a cup')}; sh menu.sh`)).heard).toEqual([undefined]);
  expect((await answer(make('On Monday soup'), 'sh menu.sh')).heard).toEqual([undefined, undefined]);
});

test('a program that an agent writes for an order is not the one that makes the letters', async () => {
  const { hear, save, answer, at } = projectWith('letter.docx');
  await hear(MAKE, 'Pay by 15 May.');
  await save('next', 'Python', 'Pay by 15 May.', 'Call me.');
  // The letter gets `Call me.` through a script, yet one that was written for this order. If
  // `add.sh` passed for the program that makes the letters, the loss at the next run of `make.sh`
  // would go unnoticed.
  await answer("echo 'cat next > letter.docx' > add.sh", 'sh add.sh');
  expect(existsSync(at('add.sh'))).toBe(true);
  expect(await hear(MAKE, 'Pay by 15 June.')).toEqual(['letter.docx (Call me.)']);
});

test.each(['command', 'edit'])(
  'a sum that an agent has put by order into a list of the person’s own script is missed once that runs again (%s)',
  async (tool) => {
    const chat = openChat('auto');
    const list = 'member;to_pay;name\n0161;80.10;Cole\n0162;929.12;Pugh\n0163;12.50;Lenz\n';
    writeFileSync(chat.at('bank.csv'), list);
    // The script's list also has a new name for Lenz, which is its own change. The expected
    // message holds the sum of row 0162 alone.
    writeFileSync(chat.at('next'), list.replace('Lenz', 'Lenz-Ray'));
    writeFileSync(chat.at('make.sh'), 'cat next > bank.csv\n');
    const run = async (...argv: string[]) => {
      const turn = chat.startTurn('Do it, please.', { commandTools: true });
      turn.readMap.noteReadOutput(chat.at('bank.csv'), list);
      const answer = await (argv.length === 0
        ? turn.edit('929.12', '373.67', 'bank.csv')
        : turn.call('command', { executable: 'sh', argv, cwd: chat.root }));
      expect(answer).toMatchObject({ ok: true });
      return recordOf(answer.value).handWork;
    };
    // Without arguments `run` uses the edit tool, otherwise the command. Both put 373.67 in place
    // of 929.12, so the way of the change must make no difference to the message.
    await run(...(tool === 'edit' ? [] : ['-c', 'sed -i s/929.12/373.67/ bank.csv']));
    expect(await run('make.sh')).toEqual(['bank.csv (0162: 373.67; taken out: 0162: 929.12)']);
  },
);

test('within one answer an agent may try what it likes: only the person’s words are missed, until they are back', async () => {
  const { answer, at } = projectWith('menu.md');
  const PAGE = 'Monday: soup\nTuesday: pie\n';
  const write = (...lines: string[]) => writeFileSync(at('menu.md'), PAGE + lines.join('\n'));
  writeFileSync(at('next'), PAGE);
  const [addFruit, addNora] = ['Wednesday: fruit', 'Call Nora'].map(
    (line) => `echo "${line}" >> menu.md`,
  ) as [string, string];
  const silent = { below: expect.not.stringContaining('replaced') };
  const told = { below: expect.stringContaining('replaced') };
  // The fruit is added and lost within one answer, and the page holds nothing of the person's at
  // that time, so the agent's own trial is dropped in silence.
  expect(await answer(MAKE, addFruit, MAKE)).toEqual({ heard: [undefined, undefined, undefined], ...silent });
  write('Call Nora\n');
  const gone = ['menu.md (Call Nora)'];
  const both = ['menu.md (Call Nora · Wednesday: fruit)'];
  // Once words of the person's go with it, the fruit is named beside them. The second run finds
  // nothing more to lose and is silent, but the note below stays, since the page still lacks Nora.
  expect(await answer(addFruit, MAKE, MAKE)).toEqual({ heard: [undefined, both, undefined], ...told });
  write('Call Nora\n');
  // The same loss is made good by the next line of the answer. The agent has heard of it, and the
  // person needn't.
  expect(await answer(MAKE, addNora)).toEqual({ heard: [gone, undefined], ...silent });
  expect(await answer(MAKE)).toEqual({ heard: [gone], ...told });
  // Brought back by order, and written anew without it by the same answer.
  expect(await answer(addNora, MAKE, MAKE)).toEqual({ heard: [undefined, gone, undefined], ...told });
});

test('a text in an old encoding has lost only the lines that it had before the answer', async () => {
  const { answer, at, root, startTurn } = projectWith('mail.txt');
  const write = (name: string, ...lines: string[]) => writeFileSync(at(name), ansi(lines) as Uint8Array);
  write('next', 'Three pianos', 'A harp', 'Until May');
  await answer(MAKE);
  // The person has taken the harp out, and the script's next list has it again. That is told as
  // taken out, in a text whose first line isn't valid UTF-8.
  write('mail.txt', 'Three pianos', 'Until May');
  write('next', 'Three pianos', 'A harp', 'Until June');
  // The commands below share this one turn, so "before the answer" means the file as the person
  // left it, with the pianos and without the harp.
  const { call } = startTurn('Until June, please.', { commandTools: true });
  const run = async (line: string) =>
    recordOf((await call('command', { executable: 'sh', argv: ['-c', line], cwd: root })).value);
  expect(await run(MAKE)).toMatchObject({ handWork: ['mail.txt (taken out: A harp)'] });
  // As it has just heard that it should.
  expect(await run("sed -i '/harp/d' mail.txt")).not.toHaveProperty('replacedFiles');
  // The pianos stood there before the answer, so taking them out counts as a replaced file. The
  // harp had come in by the script's run during the answer, and its removal did not.
  expect(await run("sed -i '/pianos/d' mail.txt")).toMatchObject({ replacedFiles: ['mail.txt'] });
  expect(await run('cp next new.txt')).not.toHaveProperty('replacedFiles');
  // The new file came into being within this answer and had no earlier lines, so the agent may
  // take out of it what it likes.
  expect(await run("sed -i '/harp/d' new.txt")).not.toHaveProperty('replacedFiles');
});

test('that a letter has lost their words the person reads below the answer also where a second order has touched it since', async () => {
  const chat = openChat('auto');
  const saved = (note: string) => letter(['Report', 'Three pianos', note]);
  // `Put out water.` is in this version alone. The later ones bring back the note about the
  // heating and then its bold type, but not that sentence.
  const theirs = await byHand('report.docx', await saved('!Note: The heating is on. Put out water.'));
  writeFileSync(chat.at('report.docx'), theirs);
  writeFileSync(chat.at('next'), await saved('Note:'));
  writeFileSync(chat.at('noted'), await saved('Note: The heating is on.'));
  writeFileSync(chat.at('bold'), await saved('!Note: The heating is on.'));
  writeFileSync(chat.at('make.sh'), 'cat next > report.docx\n');
  const turn = chat.startTurn('Make the report again.', { commandTools: true });
  // The second command finds a letter that the agent itself has just written. The status must
  // still measure against the person's version from before the turn and not against the state
  // between the two.
  for (const line of ['sh make.sh && cat noted > report.docx', 'cat bold > report.docx'])
    await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  const send = vi.fn(() => true);
  turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
  expect(JSON.stringify(send.mock.calls)).toContain('replaced: ');
});

test('where the answer is stopped the person reads at once what their file lacks, and its agent with the next message', async () => {
  const chat = openChat('auto');
  const write = (...lines: string[]) => writeFileSync(chat.at('menu.md'), lines.join('\n'));
  writeFileSync(chat.at('make.sh'), 'cat next > menu.md\n');
  writeFileSync(chat.at('next'), 'Monday: soup\n');
  const run = async () => {
    const turn = chat.startTurn('Make the menu.', { commandTools: true });
    await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    return turn;
  };
  (await run()).tools.close();
  write('Monday: soup', 'Call Nora');
  const { tools } = await run();
  const { told } = chat;
  // While the answer goes on the agent could still put the line back, so the person isn't told
  // yet.
  expect(told.join()).not.toContain('menu.md');
  // The stop comes before the close, as the stopped turn is what makes the loss known at once. The
  // run above is closed without a stop.
  tools.stop();
  tools.close();
  // Exactly one note may name the menu, though the turn is both stopped and closed.
  expect(told.filter((text) => text.includes('menu.md'))).toHaveLength(1);
  expect(withTakenBack('chat', 'Is it ready?')).toContain('menu.md');
});

test('what the person has typed into a page of their own script is missed once an agent has run that', async () => {
  const chat = openChat('auto');
  // Both labels have the same words, so a changed first label can't be found by asking whether the
  // old text is still somewhere on the page.
  const stickers = (size: number, first = 'Penwick Shed') =>
    `<style>.s{font:${size}pt Arial}</style><div class=s>${first}</div><div class=s>Penwick Shed</div>\n`;
  const theirs = (size: number) => stickers(size, 'DO NOT LEND, rung 4 broken');
  writeFileSync(chat.at('stickers.sh'), 'cat next > stickers.html\n');
  writeFileSync(chat.at('stickers.html'), theirs(12));
  for (const size of [15, 18]) {
    writeFileSync(chat.at('next'), stickers(size));
    const turn = chat.startTurn('Bigger letters, please.', { commandTools: true });
    const call = { executable: 'sh', argv: ['stickers.sh'], cwd: chat.root };
    const answer = await turn.call('command', call);
    // At 15 points no run of the script is known yet, and the answer isn't expected to name the
    // words. At 18 points it must, as the run before shows what the script itself writes.
    expect(JSON.stringify(answer).includes('DO NOT LEND')).toBe(size > 15);
    // The person types their words into the page that was just made. The size is that of this run,
    // so it differs from the script's output in the first label alone.
    writeFileSync(chat.at('stickers.html'), theirs(size));
  }
});

test('a page that the studio has saved holds of the person only what they typed there', async () => {
  const trip = (time: string, list: string) => [
    `<!DOCTYPE html>\n<html>\n<body>\n<table>\n<tr><td>${time}</td></tr>\n</table>`,
    `<img alt="Map"\n  src="map.png" />\n<p>${list}</p>\n</body>\n</html>`,
  ];
  // This is the same page as a browser engine writes it out: a small doctype, an added head and
  // table body, and the image on one line. Of the person there is just `and a hat`, and none of
  // the rest may be told.
  const saved = [
    '<!doctype html>\n<html><head></head><body>\n<table>\n<tbody><tr><td>20:30</td></tr>\n</tbody></table>',
    '<img alt="Map" src="map.png">\n<p>A cup and a hat</p>\n\n</body></html>',
  ];
  // The run after the save has the hat in its list and so keeps the person's words. The last run
  // has `A cup` again, which is told both as their lost line and as the old one that is back.
  const states = [trip('20:30', 'A cup'), saved, trip('21:05', 'A cup and a hat'), trip('21:05', 'A cup')];
  const [kept, lost] = await twoDays('trip.html', page, states);
  expect(kept).toEqual(SILENCE);
  expect(lost?.handWork).toEqual(['trip.html (<p>A cup and a hat</p>; taken out: <p>A cup</p>)']);
});

test.each([
  ['300 g butter\n', ['cake.html']],
  ['250 g butter\nNora brings plates\n8 eggs\n', undefined],
])(
  'of a page of which a full disk took no note its agent hears only whether something may be missing: %j',
  async (next, heard) => {
    const { at, data, answer } = projectWith('cake.html');
    writeFileSync(at('next'), '250 g butter\n');
    await answer(MAKE);
    // Without this folder there is no record of what the script's run had left, so the person's
    // lines can't be told from the script's.
    rmSync(join(data, 'left-states'), { recursive: true });
    writeFileSync(at('cake.html'), '250 g butter\nNora brings plates\n');
    writeFileSync(at('next'), next);
    // In the first case lines of the page are gone, and the agent hears the bare file name. In the
    // second every line of the page is still there, with the eggs added, so nothing can be lost.
    expect((await answer(MAKE)).heard).toEqual([heard]);
  },
);

test('once the agent has put all of the person’s work back with its edit tool nothing stands below the answer', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('make.sh'), 'cat next > menu.md\n');
  const make = async (theirs?: string, ...putBack: (readonly [string, string])[]) => {
    writeFileSync(chat.at('next'), 'Monday: soup\nTuesday: pie\n');
    if (theirs) writeFileSync(chat.at('menu.md'), theirs);
    const turn = chat.startTurn('Make the menu.', { commandTools: true });
    await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    // The script has just written the page, so its new text is noted as read before the edits go
    // by it.
    turn.readMap.noteReadOutput(chat.at('menu.md'), readFileSync(chat.at('menu.md'), 'utf8'));
    for (const [from, to] of putBack)
      expect(await turn.edit(from, to, 'menu.md')).toMatchObject({ ok: true });
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    return JSON.stringify(send.mock.calls);
  };
  await make();
  const theirs = 'Monday: soup (no onions for Nora)\nTuesday: pie\nCall Otto\n';
  const soup = ['soup', 'soup (no onions for Nora)'] as const;
  // Just one of the two changes is put back here. `Call Otto` is still gone, so the file has to be
  // named below.
  const some = await make(theirs, soup);
  expect(some).toContain('menu.md');
  // With the second pair `Tuesday: pie` gets `Call Otto` under it, and the page is the person's
  // version again to the letter.
  expect(await make(theirs, soup, ['pie', 'pie\nCall Otto'])).not.toContain('menu.md');
});

test('a sum that the person has put below a program’s list is not left to count the wrong rows', async () => {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('add.sh'), 'cat next > months.xlsx\n');
  const list = async (name: string, months: readonly string[], sum?: string) => {
    const book = new Workbook();
    const sheet = book.addWorksheet('Months');
    sheet.addRows([['Month', 'Passengers'], ...months.map((month, at) => [month, 400 + at])]);
    if (sum) sheet.addRow(['Sum', { formula: sum }]);
    writeFileSync(chat.at(name), new Uint8Array(await book.xlsx.writeBuffer()));
  };
  const run = () =>
    chat
      .startTurn('Add the month.', { commandTools: true })
      .call('command', { executable: 'sh', argv: ['add.sh'], cwd: chat.root });
  await list('next', ['May', 'April']);
  expect(await run()).toMatchObject({ ok: true });
  // The months fill rows 2 and 3, so the sum stands in row 4 and counts both.
  await list('months.xlsx', ['May', 'April'], 'SUM(B2:B3)');
  writeFileSync(chat.at('months.xlsx'), await savedIn('Excel', readFileSync(chat.at('months.xlsx'))));
  await list('next', ['June', 'May', 'April'], 'SUM(B2:B3)');
  // With June on top the months fill rows 2 to 4 and the sum moves to B5, but it still reads
  // B2:B3. It would count June and May and leave out April, so the answer has to name that cell.
  expect(JSON.stringify(await run())).toContain('Months!B5');
  await list('next', ['June', 'May', 'April'], 'SUM(B2:B4)');
  expect(await run()).toMatchObject({ ok: true });
});

test('below the answer stands that a list has lost its formulas, which nobody sees in it', async () => {
  const chat = openChat('auto');
  const list = async (name: string, sum: number | { formula: string }) => {
    const book = new Workbook();
    book.addWorksheet('Sums').addRows([
      ['May', 400],
      ['June', 300],
      ['All', sum],
    ]);
    writeFileSync(chat.at(name), new Uint8Array(await book.xlsx.writeBuffer()));
  };
  await list('sums.xlsx', { formula: 'SUM(B1:B2)' });
  // 700 is just what the formula gives for 400 and 300, so the list looks the same afterwards and
  // its numbers can't show the loss.
  await list('next', 700);
  const turn = chat.startTurn('Make the first line bold.', { commandTools: true });
  const line = { executable: 'sh', argv: ['-c', 'cat next > sums.xlsx'], cwd: chat.root };
  expect(await turn.call('command', line)).toMatchObject({ ok: true });
  const send = vi.fn(() => true);
  turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
  const files = `sums.xlsx – (${t('main.shown.Formula')})`;
  expect(JSON.stringify(send.mock.calls)).toContain(t('main.tasks.lost', { files }));
});

test.each([
  ['the script knows the new name', false],
  ['the script has made the old folder again', true],
])(
  'in a folder that the person has renamed, their notes are still known as theirs once %s',
  async (_, isRemade) => {
    const chat = openChat('auto');
    execFileSync('git', ['init', '-q', chat.root]);
    const run = async (folder: string, ...lines: string[]) => {
      // The script is written anew for each folder, as when somebody changes the path in it. The
      // letter's name stays the same throughout.
      writeFileSync(chat.at('make.sh'), `mkdir -p ${folder}; cat next > ${folder}/letter.docx\n`);
      writeFileSync(chat.at('next'), await letter(lines));
      const turn = chat.startTurn('New letters, please.', { commandTools: true });
      const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
      // The number is left open, since the run may make a new folder's letter or write over one
      // that is there.
      expect(answer).toMatchObject({ ok: true, value: { appliedFiles: expect.any(Number) } });
      return recordOf(answer.value).handWork;
    };
    const saveByHand = async (path: string, ...lines: string[]) =>
      writeFileSync(chat.at(path), await savedIn('Word', (await letter(lines)) as Uint8Array));
    const may = ['Dear Siân', '8 Castle Row', 'Please pay by 5 May'];
    await run('letters/2027', ...may);
    await saveByHand('letters/2027/letter.docx', ...may, 'Call Nora');
    await run('letters/2027', ...may, 'Call Nora');
    // The person's first note has by now been kept by a run in the old folder, and the second is
    // added in the new one. Both have to be known under the new path.
    renameSync(chat.at('letters'), chat.at('POST'));
    await saveByHand('POST/2027/letter.docx', ...may, 'Call Nora', 'Keep the deposit!');
    // The old path gets a letter again, without the notes. Nothing is told there, and this letter
    // must not take the notes away from the one in the renamed folder.
    if (isRemade) expect(await run('letters/2027', ...may)).toBeUndefined();
    // Name, street and day are all new, as the letter is for somebody else. Those lines were the
    // script's, so the message holds the two notes alone.
    expect(await run('POST/2027', 'Dear Gareth', '64 Mill Lane', 'Please pay by 6 June')).toEqual([
      'POST/2027/letter.docx (Keep the deposit! · Call Nora)',
    ]);
  },
);

test('a letter that the person orders back as it was lacks nothing of what an agent had put there since', async () => {
  const { hear, save, answer, at } = projectWith('letter.docx');
  const may = ['Dear Siân', 'Less transport: 12,00'];
  await hear(MAKE, ...may);
  await save('letter.docx', 'Word', ...may, 'Call Nora');
  const saved = readFileSync(at('letter.docx'));
  await hear('cat next > letter.docx', 'Dear Siân', 'Less transport: 11,00', 'Call Nora');
  // The last copy was kept when the agent's line replaced the person's letter, so it holds 12,00
  // and the note. The check on the bytes at the end confirms that.
  const [copy] = copiesOf(at('letter.docx')).slice(-1);
  writeFileSync(at('list.tsv'), `letter.docx\t${copy}`);
  // Its line names no letter.
  const line = `ls '${replacedDir()}' >/dev/null; cp "$(cut -f2 list.tsv)" "$(cut -f1 list.tsv)"`;
  // Bringing the copy back takes out the agent's 11,00. That is what was ordered, so it is no
  // loss, although the line itself names neither the letter nor the copy.
  expect((await answer(line)).heard).toEqual([undefined]);
  expect(readFileSync(at('letter.docx')).equals(saved)).toBe(true);
});

test('what the person types into a page is missed, too, when the run before had found it up to date', async () => {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  const labels = '<p>Tile cutter 1</p>\n<p>Tile cutter 2</p>\n';
  writeFileSync(chat.at('labels.sh'), 'cat next > labels.html\n');
  // The page already equals what the script will write, so the first run applies no file. Even so
  // it has to leave a record of the page, or the typed words of the next step couldn't be told
  // from the script's.
  for (const name of ['next', 'labels.html']) writeFileSync(chat.at(name), labels);
  const run = async () => {
    const turn = chat.startTurn('Run the script for the labels.', { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['labels.sh'], cwd: chat.root });
    return recordOf(answer.value);
  };
  expect(await run()).toMatchObject({ appliedFiles: 0 });
  writeFileSync(chat.at('labels.html'), labels.replace('cutter 1', 'cutter 1 BLADE MISSING'));
  expect(JSON.stringify(await run())).toContain('BLADE MISSING');
});
