// What a person has done by hand in a file that a script makes again.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { Paragraph, TextRun } from 'docx';
import { Workbook } from 'exceljs';
import JSZip from 'jszip';
import { beforeAll, expect, test, vi } from 'vitest';
import { recordOf } from '../../../../shared/values.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { configureDocReaders } from '../../files/index.ts';
import { documentReaders } from '../../files/testing/document-readers.ts';
import { docxWith } from '../../files/testing/documents.ts';
import { openChat } from '../testing/turn.ts';

beforeAll(useRealWorker);
configureDocReaders(documentReaders);

type Write = (lines: readonly string[]) => Promise<Uint8Array | string> | Uint8Array | string;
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

const SCAN = Buffer.alloc(900_000, 'a scan').toString('base64').replace(/.{76}/g, '$&\n');
const mailWithScan: Write = (lines) =>
  `Subject: Bill\nContent-Type: multipart/mixed; boundary="part"\n\n--part\nContent-Type: text/plain; charset="utf-8"\n\n${lines.join('\n')}\n--part\nContent-Type: application/pdf; name="bill.pdf"\nContent-Transfer-Encoding: base64\n\n${SCAN}\n--part--\n`;

/** A script writes the file, the person works in it, and the next day the script writes it again. */
async function twoDays(name: string, write: Write, states: readonly (readonly string[])[]) {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  writeFileSync(chat.at('make.sh'), `cat next > ${name}\n`);
  const [first = [], mine = [], ...others] = states;
  const told: unknown[] = [];
  const runs = [first, ...others].entries();
  for (const [day, lines] of runs) {
    writeFileSync(chat.at('next'), await write(lines));
    if (day === 1 && mine !== first) writeFileSync(chat.at(name), await write(mine));
    const turn = chat.startTurn(`Run the script for day ${day}.`, { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    expect(answer).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    const { lostWork, broughtBack, handWork, keptIn } = recordOf(answer.value);
    const below = JSON.stringify(send.mock.calls);
    told.push({ lostWork, broughtBack, handWork, isKept: keptIn !== undefined, below });
  }
  return told.slice(1) as {
    lostWork?: string[];
    broughtBack?: string[];
    handWork?: string[];
    below: string;
  }[];
}

const LETTER = ['Dear Ada', 'Please pay by 5 May', 'Bring a cake'];

test.each<[string, string, Write]>([
  ['letter.docx', 'a letter', letter],
  ['mail.eml', 'a mail draft', mail],
  ['bill.eml', 'a draft with a large attachment', mailWithScan],
  ['menu.md', 'a page', page],
  ['list.csv', 'a list in another encoding', ansi],
])(
  '%s: what the person has typed into %s or taken out is told when the script makes it anew',
  async (name, _, write) => {
    const next = ['Dear Ada', 'Please pay by 6 May', 'Bring a cake'];
    const [typed] = await twoDays(name, write, [LETTER, [...LETTER, 'PS: Call Nora'], next]);
    expect(typed).toMatchObject({ lostWork: [`${name}: (Words:) PS: Call Nora`] });
    expect(typed?.below).toContain('PS: Call Nora');
    const [taken] = await twoDays(name, write, [LETTER, LETTER.slice(0, 2), next]);
    expect(taken).toMatchObject({ lostWork: undefined, broughtBack: [`${name}: (Words:) Bring a cake`] });
    expect(taken?.below).toContain('Bring a cake');
    const [kept, lost] = await twoDays(name, write, [
      LETTER,
      [...LETTER, 'PS: Call Nora'],
      [...next, 'PS: Call Nora'],
      next,
    ]);
    expect([kept?.lostWork, lost?.lostWork]).toEqual([undefined, [`${name}: (Words:) PS: Call Nora`]]);
    expect(kept).toMatchObject({ handWork: [name], isKept: true });
    expect(kept?.below).not.toContain(name);
    // Nobody has worked in it since.
    const untouched = await twoDays(name, write, [LETTER, LETTER, next]);
    expect(untouched).toMatchObject([{ handWork: undefined }]);
  },
);

test('what a script has kept is missed, too, after a run that has made the very same letter again', async () => {
  const kept = [...LETTER, 'PS: Call Nora'];
  const [, again, lost] = await twoDays('letter.docx', letter, [LETTER, kept, kept, kept, LETTER]);
  expect(again).toMatchObject({ handWork: undefined, isKept: false });
  expect(lost?.lostWork).toEqual(['letter.docx: (Words:) PS: Call Nora']);
});

test('a letter that the person has deleted is told when the script makes it again, and none that its agent has', async () => {
  const chat = openChat('auto');
  writeFileSync(
    chat.at('make.sh'),
    'mkdir -p out; for n in ada bo cy; do echo Dear $n $1 > out/$n.md; done; echo $1 | tee out/all.csv > out/all.txt\n',
  );
  const run = async (line: string, next?: string) => {
    const turn = chat.startTurn('Put in the new day.', { commandTools: true });
    const call = (given: string) => {
      const [executable = '', ...argv] = given.split(' ');
      return turn.call('command', { executable, argv, cwd: chat.root });
    };
    const answer = await call(line);
    expect([answer, next ? await call(next) : answer]).toMatchObject([{ ok: true }, { ok: true }]);
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    return [recordOf(answer.value).broughtBack, JSON.stringify(send.mock.calls).includes('out/bo.md –')];
  };
  expect(await run('sh make.sh Friday')).toEqual([undefined, false]);
  rmSync(chat.at('out/bo.md'));
  const told = [['out/bo.md: (Whole file)'], true];
  expect(await run('sh make.sh Sunday', 'rm out/bo.md')).toEqual([told[0], false]);
  expect(await run('sh make.sh Thursday')).toEqual(told);
  rmSync(chat.at('out/all.txt'));
  expect(await run('sh make.sh Saturday')).toEqual([['out/all.txt: (Whole file)'], false]);
  await run('mv out/bo.md out/sent.md');
  expect(await run('sh make.sh Monday')).toEqual([undefined, false]);
  for (const name of ['ada', 'bo', 'cy', 'sent']) rmSync(chat.at(`out/${name}.md`));
  expect(await run('sh make.sh Tuesday')).toEqual([undefined, false]);
});

test('what only the person’s own script had written the month before nobody has typed by hand', async () => {
  const run = async (old: Uint8Array) => {
    const chat = openChat('auto');
    writeFileSync(chat.at('make.sh'), 'cat next > report.docx\n');
    writeFileSync(chat.at('report.docx'), old);
    writeFileSync(chat.at('next'), await letter(['Report for January', 'Lenz bought most.']));
    const turn = chat.startTurn('Make the report for January.', { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    const { replacedFiles, lostWork, likelyWork } = recordOf(answer.value);
    return { replacedFiles, lostWork, likelyWork };
  };
  const december = (await letter(['Report for December', 'Merry Christmas to all!'])) as Uint8Array;
  expect(await run(december)).toEqual({});
  const zip = await JSZip.loadAsync(december);
  zip.file('docProps/app.xml', '<Properties><Application>LibreOffice</Application></Properties>');
  const saved = await zip.generateAsync({ type: 'uint8array' });
  expect(await run(saved)).toEqual({
    replacedFiles: ['report.docx'],
    likelyWork: [expect.stringContaining('Merry Christmas')],
  });
});

test('a sentence in a letter of the person is missed, too, once a script that had kept it writes all of it anew', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('make.sh'), 'cat next > letter.docx\n');
  const savedIn = async (program: string, ...lines: string[]) => {
    const zip = await JSZip.loadAsync(await letter(lines));
    zip.file('docProps/app.xml', `<Properties><Application>${program}</Application></Properties>`);
    return zip.generateAsync({ type: 'uint8array' });
  };
  const run = async (next: Uint8Array) => {
    writeFileSync(chat.at('next'), next);
    const turn = chat.startTurn('Run the script.', { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
    return recordOf(answer.value).likelyWork;
  };
  writeFileSync(
    chat.at('letter.docx'),
    await savedIn('Word', 'Dear Ada', 'See you on 5 May.', 'Bring a coat.'),
  );
  // It opens the letter and puts the new day into it.
  expect(await run(await savedIn('Word', 'Dear Ada', 'See you on 6 May.', 'Bring a coat.'))).toBeUndefined();
  expect(await run(await savedIn('Word', 'Dear Ada', 'See you on 7 May.', 'Bring a coat.'))).toBeUndefined();
  const anew = await savedIn('Python', 'Dear Ada', 'See you on 8 May.');
  expect(await run(anew)).toEqual(['letter.docx: (Words:) Bring a coat']);
  expect(await run(await savedIn('Python', 'Dear Bo', 'Stay at home.'))).toBeUndefined();
});

test('what an agent has changed by order in the letter and in its script is no work of the person', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('make.sh'), 'cat next > letter.docx\n');
  const run = async (line: string, ...lines: string[]) => {
    writeFileSync(chat.at('next'), await letter(['Dear Ada', ...lines]));
    const turn = chat.startTurn('Put in the new day.', { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
    expect(answer).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
    return recordOf(answer.value).lostWork;
  };
  await run('sh make.sh', 'See you on Monday.');
  await run('cat next > letter.docx', 'We are away until the Friday after.');
  expect(await run('sh make.sh', 'We are away until the Friday after.', 'Jodie')).toBeUndefined();
  writeFileSync(
    chat.at('letter.docx'),
    await letter(['Dear Ada', 'We are away until the Friday after.', 'Jodie', 'Keep the deposit!']),
  );
  expect(await run('sh make.sh', 'Nobody knows when it goes on.', 'Jodie')).toEqual([
    'letter.docx: (Words:) Keep the deposit!',
  ]);
});

test.each(['command', 'edit'])(
  'a sum that an agent has put by order into a list of the person’s own script is missed once that runs again (%s)',
  async (tool) => {
    const chat = openChat('auto');
    const list = 'member;to_pay;name\n0161;80.10;Cole\n0162;929.12;Pugh\n0163;12.50;Lenz\n';
    writeFileSync(chat.at('bank.csv'), list);
    writeFileSync(chat.at('next'), list.replace('Lenz', 'Lenz-Ray'));
    writeFileSync(chat.at('make.sh'), 'cat next > bank.csv\n');
    const run = async (...argv: string[]) => {
      const turn = chat.startTurn('Do it, please.', { commandTools: true });
      turn.readMap.noteReadOutput(chat.at('bank.csv'), list);
      const answer = await (argv.length === 0
        ? turn.edit('929.12', '373.67', 'bank.csv')
        : turn.call('command', { executable: 'sh', argv, cwd: chat.root }));
      expect(answer).toMatchObject({ ok: true });
      return recordOf(answer.value).lostWork;
    };
    await run(...(tool === 'edit' ? [] : ['-c', 'sed -i s/929.12/373.67/ bank.csv']));
    expect(await run('make.sh')).toEqual(['bank.csv: (Words:) 0162 · 373.67']);
  },
);

test('remarks that the agent has brought back by order are missed again when it makes the list anew', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('next'), await letter(['Ada 12', 'Bo 15', 'Cy 18']));
  const theirs = await letter(['Ada 12', 'Bo 15 says yes on Friday', 'Cy 18']);
  writeFileSync(chat.at('kept'), theirs);
  const run = async (line: string) => {
    const turn = chat.startTurn('Do it, please.', { commandTools: true });
    const answer = await turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
    expect(answer).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
    return recordOf(answer.value).lostLooks;
  };
  await run('cat next > list.docx');
  writeFileSync(chat.at('list.docx'), theirs);
  const told = [expect.stringContaining('says yes on Friday')];
  expect(await run('cat next > list.docx')).toEqual(told);
  expect(await run('cat kept > list.docx')).toBeUndefined();
  expect(await run('cat next > list.docx')).toEqual(told);
});

test('once an agent has brought their letter back, the old figures in it are still the script’s, and only their words are missed', async () => {
  const letterOf = (sum: number, ...typed: string[]) =>
    letter(['Penwick Shed', `We took ${sum} pounds in all.`, `Tents brought ${sum - 7} of them.`, ...typed]);
  for (const isAtOnce of [true, false]) {
    const chat = openChat('auto');
    writeFileSync(chat.at('make.sh'), 'cat next > letter.docx\n');
    const answer = async (next: Uint8Array | string, ...lines: string[]) => {
      writeFileSync(chat.at('next'), next);
      const turn = chat.startTurn('Make the letter.', { commandTools: true });
      const told: unknown[] = [];
      for (const line of lines) {
        const given = { executable: 'sh', argv: ['-c', line], cwd: chat.root };
        told.push(recordOf((await turn.call('command', given)).value).lostWork);
      }
      return told;
    };
    await answer(await letterOf(120), 'sh make.sh');
    const theirs = await letterOf(120, 'Ask Ken for the keys');
    for (const name of ['letter.docx', 'kept']) writeFileSync(chat.at(name), theirs);
    const [run, bringBack] = ['sh make.sh', 'cp kept letter.docx'];
    const next = await letterOf(350);
    if (isAtOnce) await answer(next, run, bringBack);
    else for (const line of [run, bringBack]) await answer(next, line);
    writeFileSync(chat.at('letter.docx'), await letterOf(120, 'Ask Ken for the keys', 'PS: Bring a cake'));
    expect(await answer(next, run)).toEqual([
      ['letter.docx: (Words:) Ask Ken for the keys · PS: Bring a cake'],
    ]);
  }
});

test('what an agent has put back into a mail isn’t told below its answer, whoever had first written it there', async () => {
  const thanks = 'Thank you for the cake!';
  for (const isByAgent of [false, true]) {
    const chat = openChat('auto');
    writeFileSync(chat.at('make.sh'), 'cat next > mail.eml\n');
    const write = async (name: string, day: number, ...words: string[]) =>
      writeFileSync(chat.at(name), await mail(['Dear Ada', `Day ${day} brought 80 francs.`, ...words]));
    if (!isByAgent) await write('mail.eml', 1, thanks);
    for (const day of [2, 3, 4, 5]) {
      const turn = chat.startTurn('Make the mail.', { commandTools: true });
      const run = async (line: string, ...words: string[]) => {
        if (existsSync(chat.at('mail.eml')))
          turn.readMap.noteReadOutput(chat.at('mail.eml'), readFileSync(chat.at('mail.eml'), 'utf8'));
        await write('next', day, ...words);
        const given = { executable: 'sh', argv: ['-c', line], cwd: chat.root };
        return JSON.stringify(await turn.call('command', given)).includes(thanks);
      };
      expect([day, await run('sh make.sh')]).toEqual([day, day > 3 || !isByAgent]);
      if (day > 2 || !isByAgent) await run('cat next > mail.eml', thanks);
      const send = vi.fn(() => true);
      turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
      expect([day, JSON.stringify(send.mock.calls)]).toEqual([day, expect.not.stringContaining(thanks)]);
    }
  }
});

test('within one answer an agent may try what it likes: only the person’s words are missed, until they are back', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('make.sh'), 'cat next > menu.md\n');
  /** What the agent hears of each line, and whether something stands below the answer. */
  const answer = async (...lines: string[]) => {
    const turn = chat.startTurn('Make the menu.', { commandTools: true });
    const heard: unknown[] = [];
    for (const [at, line] of lines.entries()) {
      writeFileSync(chat.at('next'), `${PAGE}\nDay ${at}\n`);
      const given = { executable: 'sh', argv: ['-c', line], cwd: chat.root };
      if (existsSync(chat.at('menu.md')))
        turn.readMap.noteReadOutput(chat.at('menu.md'), readFileSync(chat.at('menu.md'), 'utf8'));
      const { lostWork, lostLooks } = recordOf((await turn.call('command', given)).value);
      heard.push(lostWork ?? lostLooks);
    }
    const send = vi.fn(() => true);
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    return [heard, JSON.stringify(send.mock.calls).includes('menu.md –')];
  };
  const PAGE = 'Monday: soup\nTuesday: pie';
  const [make, addFruit] = ['sh make.sh', 'echo "Wednesday: fruit" >> menu.md'];
  expect(await answer(make, addFruit, make)).toEqual([[undefined, undefined, undefined], false]);
  writeFileSync(chat.at('menu.md'), `${PAGE}\nDay 2\nCall Nora\n`);
  const gone = ['menu.md: (Words:) Call Nora'];
  expect(await answer(addFruit, make, make)).toEqual([[undefined, gone, undefined], true]);
  writeFileSync(chat.at('menu.md'), `${PAGE}\nDay 2\nCall Nora\n`);
  expect(await answer(make, 'echo "Call Nora" >> menu.md')).toEqual([[gone, undefined], false]);
  expect(await answer(make)).toEqual([[gone], true]);
  // Brought back by order, and written anew without it by the same answer.
  expect(await answer('echo "Call Nora" >> menu.md', make, make)).toEqual([
    [undefined, gone, undefined],
    true,
  ]);
});

test('an order changes the line in which the person has typed, and only what goes beside it is missed', async () => {
  const chat = openChat('auto');
  const run = async (...lines: string[]) => {
    writeFileSync(chat.at('next'), await letter(['Dear Ada', ...lines]));
    const turn = chat.startTurn('Write the new sum.', { commandTools: true });
    const given = { executable: 'sh', argv: ['-c', 'cat next > letter.docx'], cwd: chat.root };
    const { lostWork, lostLooks } = recordOf((await turn.call('command', given)).value);
    return lostWork ?? lostLooks;
  };
  const theirs = await letter(['Dear Ada', 'Please pay 120 euros by May.', 'Bring a cake.']);
  const runAfterThem = (...lines: string[]) => {
    writeFileSync(chat.at('letter.docx'), theirs);
    return run(...lines);
  };
  await run('Please pay 100 euros by May.');
  expect(await runAfterThem('Please pay 130 euros by May.', 'Bring a cake.')).toBeUndefined();
  await run('Please pay 100 euros by May.');
  expect(await runAfterThem('Please pay 130 euros by May.')).toEqual(['letter.docx: (Words:) Bring a cake']);
  await run('Please pay 100 euros by May.');
  expect(await runAfterThem('Please pay 100 euros by May.', 'Bring a cake.')).toEqual([
    'letter.docx: (Words:) Please pay 120 euros by May',
  ]);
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
  expect(told.join()).not.toContain('Call Nora');
  tools.stop();
  tools.close();
  expect(told.filter((text) => text.includes('Call Nora'))).toHaveLength(1);
  expect(withTakenBack('chat', 'Is it ready?')).toContain('Call Nora');
});

test('what the person has typed into a page of their own script is missed once an agent has run that', async () => {
  const chat = openChat('auto');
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
    expect(JSON.stringify(answer).includes('DO NOT LEND')).toBe(size > 15);
    writeFileSync(chat.at('stickers.html'), theirs(size));
  }
});

test('a line that the agent puts back with its edit tool is told neither as gone nor as back', async () => {
  const chat = openChat('auto');
  writeFileSync(chat.at('make.sh'), 'cat next > menu.md\n');
  const make = async (theirs?: string, ...putBack: (readonly [string, string])[]) => {
    writeFileSync(chat.at('next'), 'Monday: soup\nTuesday: pie\n');
    if (theirs) writeFileSync(chat.at('menu.md'), theirs);
    const turn = chat.startTurn('Make the menu.', { commandTools: true });
    await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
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
  const some = await make(theirs, soup);
  expect(some).toContain('Call Otto');
  expect(some).not.toContain('onions');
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
  await list('months.xlsx', ['May', 'April'], 'SUM(B2:B3)');
  await list('next', ['June', 'May', 'April'], 'SUM(B2:B3)');
  expect(JSON.stringify(await run())).toContain('Months!B5');
  await list('next', ['June', 'May', 'April'], 'SUM(B2:B4)');
  expect(await run()).toMatchObject({ ok: true });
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
      writeFileSync(chat.at('make.sh'), `mkdir -p ${folder}; cat next > ${folder}/letter.docx\n`);
      writeFileSync(chat.at('next'), await letter(lines));
      const turn = chat.startTurn('New letters, please.', { commandTools: true });
      const answer = await turn.call('command', { executable: 'sh', argv: ['make.sh'], cwd: chat.root });
      expect(answer).toMatchObject({ ok: true, value: { appliedFiles: expect.any(Number) } });
      return recordOf(answer.value).lostWork;
    };
    const may = ['Dear Siân', '8 Castle Row', 'Please pay by 5 May'];
    await run('letters/2027', ...may);
    writeFileSync(chat.at('letters/2027/letter.docx'), await letter([...may, 'Call Nora']));
    await run('letters/2027', ...may, 'Call Nora');
    renameSync(chat.at('letters'), chat.at('POST'));
    writeFileSync(chat.at('POST/2027/letter.docx'), await letter([...may, 'Call Nora', 'Keep the deposit!']));
    if (isRemade) expect(await run('letters/2027', ...may)).toBeUndefined();
    expect(await run('POST/2027', 'Dear Gareth', '64 Mill Lane', 'Please pay by 6 June')).toEqual([
      'POST/2027/letter.docx: (Words:) Call Nora · Keep the deposit!',
    ]);
  },
);

test('what the person types into a page is missed, too, when the run before had found it up to date', async () => {
  const chat = openChat('auto');
  execFileSync('git', ['init', '-q', chat.root]);
  const labels = '<p>Tile cutter 1</p>\n<p>Tile cutter 2</p>\n';
  writeFileSync(chat.at('labels.sh'), 'cat next > labels.html\n');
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
