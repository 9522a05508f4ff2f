/*
 * Follows the demo's printed guide as a visitor would, from the first suggested line to a document
 * in the studio. The steps build on each other: the first line makes the project's chat, which
 * `/studio` then needs.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { realClaudeMayRun } from '../doubles/claude-program.ts';
import { BUG } from './sample.ts';
import { visitDemo } from './visitor.ts';
import { WISHES } from './wishes.ts';

test.runIf(realClaudeMayRun())(
  'the lines that the demo prints fix its bug through the cards, and write a document into the studio',
  async () => {
    const { workspace, page, person, ask, send, project, home, data } = await visitDemo();
    // Reads the line from the output itself, so the guide must keep two spaces before `1. `.
    const line = /^ {2}1\. (.*)/m.exec(workspace.output())?.[1] ?? '';

    expect(await ask(line)).toContain('All 3 tests pass');
    expect(readFileSync(join(project, BUG.file), 'utf8')).toContain(BUG.to);
    // In order: the plan, the change, the test run and the result.
    expect(person.cards.map(({ kind }) => kind)).toEqual(['question', 'edit', 'command', 'question']);
    const improve = (mode: string) => page.evaluate(`sundrel.cleanText('a vase', '${mode}')`);
    for (const mode of ['clean', 'media']) expect(await improve(mode)).toMatchObject({ text: 'A vase.' });
    // Only a chat of the project can have the studio that the next lines need.
    await page.locator('.proj', { hasText: line }).waitFor();
    await send('/studio');
    await page.locator('.plan-window').waitFor();
    expect(await ask(WISHES.plan.line.en)).toContain('in the studio');
    // Checked last, so a file left in either folder by any step above fails the test.
    expect([...readdirSync(home), ...readdirSync(data)]).toEqual([]);
  },
);
