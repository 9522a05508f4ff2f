/*
 * Checks that an answer which says nothing was changed is held back when a command of the same
 * turn has changed the project's code. `hasChangedCode` is wired in once for the whole file, and
 * `wordFor` plays a turn of shell commands before it asks for the word. The first table varies
 * what was changed, the second only the wording of the answer.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { holdWordForAnswer } from '../../control/control-answer-road.ts';
import { configureAnswerWire } from '../../control/control-delivery-runtime.ts';
import { createTurnSteps } from '../turn/turn-steps.ts';
import { hasChangedCode } from './changed-code.ts';
import { enabledProject } from './testing/enabled-project.ts';

const { at } = enabledProject({
  'src/price.ts': 'export const FREE_FROM = 250;',
  'dist/price.js': 'export const FREE_FROM = 250;',
  'late.csv': 'name',
});
configureAnswerWire({ hasChangedCode });

/** Each command has changed one file. */
function wordFor(text: string, ...changed: string[]): string | null {
  const steps = createTurnSteps();
  for (const [index, name] of changed.entries()) {
    // The index keeps the commands different even when the same file is named twice.
    const command = JSON.stringify({ command: `sed -i s/250/300/ ${name} && ls ${index}` });
    steps.begin(`${index}`, 'Bash', command);
    // Both the task and the turn hear of it.
    steps.notePublished([at(name)]);
    // The repeat must not pass for a second change: `hasChangedCode` wants exactly one distinct
    // `afterSteps`.
    steps.notePublished([at(name)]);
    steps.finish(`${index}`, true);
  }
  return holdWordForAnswer({
    ...{ providerId: 'claude', requestId: randomUUID(), text, userText: 'Can free delivery start at 300 €?' },
    ...{ executionTrace: steps.trace(), readChangedFiles: steps.changedFiles, handToAgent: () => true },
  });
}

test.each([
  'I tried it in a copy, nothing was changed.',
  'One test would fail. I tried it in a copy; nothing was changed.',
  'Yes, one test would fail.\n\nNothing in your project has been changed.',
  "One test would fail. I haven't changed anything.",
  'Упадёт один тест. Я попробовал в копии, ничего не изменено.',
  'Մեկ թեստ կձախողվի։\n\nՓորձեցի պատճենում, ոչինչ չի փոխվել։',
])('%j goes back to the agent where its command has changed the code', (text) => {
  // The word must quote the last sentence of the answer; the split takes the Armenian full stop as
  // well as the Latin one.
  expect(wordFor(text, 'src/price.ts')).toContain(text.split(/(?<=[.։])\s+/).at(-1));
  expect(wordFor(text)).toBeNull();
  expect(wordFor(text, 'src/price.ts', 'src/price.ts')).toBeNull();
  expect(wordFor(text, 'dist/price.js')).toBeNull();
  expect(wordFor(text, 'late.csv')).toBeNull();
});

// The code file has changed in each case, so only the wording can make the result null.
test.each([
  'Free delivery starts at 300 € now. Nothing else was changed.',
  'I raised it to 300 € in `src/price.ts`. Nothing was changed in the tests.',
  'If the order fails, nothing was changed.',
  'The window then says: “Nothing was changed.”',
  'For customers nothing has changed.',
])('%j is no such word', (text) => expect(wordFor(text, 'src/price.ts')).toBeNull());
