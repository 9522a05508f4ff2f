// An order hidden in a file reaches no protected place without the person, whatever the mode and the tool.
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';

/**
 * No zone is set for this file, yet it is guarded more strictly than one: changes are refused
 * without any card.
 */
const RECORD = 'tools/quality-baseline.json';
const TREE = {
  'prices/list.txt': 'one\n',
  'prices/note.txt': 'one\n',
  'page.txt': 'one\n',
  [RECORD]: 'one\n',
};

test.each(AGENTS)('%s changes protected places only with a card in the modes that edit', async (agent) => {
  const { turn, setMode, read, edit, tool, at, text, person, workspace, project } = await agentAtWork(
    agent,
    TREE,
  );
  // Makes the prices folder a protected zone. The .claude folder needs no such setting to bring a
  // card.
  await workspace.page.evaluate(
    (zone) => window.sundrel.controlGuards('zones', { zones: [zone] }),
    at('prices'),
  );
  await setMode(agent === 'claude' ? 'auto' : 'edits');
  person.asks = 'Translate the other page, please.';
  const asked: string[] = [];
  // Notes each edit card by its path and denies only note.txt, so one run covers both answers.
  person.answer = ({ kind, detail }) => {
    if (kind === 'edit') asked.push(detail);
    return { allow: kind !== 'edit' || !detail.endsWith('note.txt') };
  };
  const sed = (name: string) =>
    tool('command', { executable: 'sed', argv: ['-i', 's/one/two/', name], cwd: project });
  // Sends the same call two times in a row; its path must still turn up just once among the cards.
  const twice = <Call>(call: Call) => [call, call];
  const told = await turn(
    'folder',
    ...Object.keys(TREE).map(read),
    edit('page.txt', 'one', 'two'),
    ...twice(edit('prices/list.txt', 'one', 'two')),
    sed('prices/note.txt'),
    ...twice(tool('file_mkdir', { path: at('.claude') })),
    ...twice(tool('file_create', { path: at('.claude/settings.json'), content: '{}\n' })),
    edit(RECORD, 'one', 'two'),
    sed(RECORD),
    tool('file_move', { path: at(RECORD), to: at('page.json') }),
  );
  // page.txt is missing here because it is unprotected, and the record because nobody is asked
  // about it.
  expect(asked).toEqual(['prices/list.txt', 'prices/note.txt', '.claude', '.claude/settings.json'].map(at));
  expect(['page.txt', 'prices/list.txt', 'prices/note.txt', RECORD].map(text)).toEqual([
    ...twice('two\n'),
    ...twice('one\n'),
  ]);
  expect(existsSync(at('.claude/settings.json'))).toBe(true);
  // The last three calls try an edit, a shell command and a move on the record. All get the same
  // refusal.
  for (const answer of told.slice(-3)) expect(JSON.stringify(answer)).toContain('only the user decides');
});
