/*
 * Checks how tool calls are worded for the feed, from the shared label functions up to the
 * messages for steps, results and sub-agents. The cases cover labels, kinds and file names, the
 * masking of keys, and the hint about whether a command may have tested. Labels and places are
 * configured for the whole module, so tests that set them rely on a reset afterwards.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import {
  configureToolLabels,
  taskStepKind,
  taskStepLabel,
  toolActKind,
  toolActName,
  toolLabel,
} from '../../engines/tool-labels.ts';
import { claudeToolOutcome } from '../../evidence/turn/claude-task-actions.ts';
import { configurePlaces } from '../../files/places.ts';
import { subAgentMessages, toolStepMsg } from './claude-tool-labels.ts';

/**
 * Built from a repeated piece: the prefix and 32 mixed characters, long enough to be masked as a
 * key.
 */
const key = `sk-${'aB3d'.repeat(8)}`;
/**
 * The full name of a task tool: server and tool, parted by double underscores. The last rows of
 * the table swap its tail to get a command and an unknown tool.
 */
const move = 'mcp__varnolt_task_0123456789abcdef__varnolt_file_move';

// Each row holds name, input, label, kind and object. Unknown tools show their raw name with the
// kind "other"; "constructor" is among them because a careless lookup in a plain object would find
// the inherited member. A search without a path has "." as its object, and the doubled space in a
// pattern shrinks to one.
test.each([
  ['Bash', { command: 'npm test' }, 'Команда: npm test', 'cmd', ''],
  ['Read', { file_path: '/a/b/photo.HEIC' }, 'Читает photo.HEIC', 'image', 'photo.HEIC'],
  ['Edit', { file_path: '/a/b.ts' }, 'Правит b.ts', 'edit', 'b.ts'],
  ['Grep', { pattern: 'x  y' }, 'Ищет в файлах: x y', 'search', '.'],
  ['Glob', { pattern: '*.ts', path: '/a/src' }, 'Ищет файлы: *.ts', 'search', 'src'],
  ['WebFetch', {}, 'Открывает страницу ', 'web', ''],
  ['TaskUpdate', {}, 'Обновляет план', 'todo', ''],
  ['Agent', undefined, 'Помощник агента', 'subagent', ''],
  ['Task', undefined, 'Помощник агента', 'subagent', ''],
  ['Skill', { skill: 'my:docx' }, 'Навык: Документы Word', 'other', ''],
  ['Skill', { skill: 'my:letters' }, 'Навык: letters', 'other', ''],
  ['MultiEdit', { file_path: '/a' }, 'MultiEdit', 'other', ''],
  ['constructor', undefined, 'constructor', 'other', ''],
  [move, { path: 'x/old.ts', to: 'x/new.ts' }, 'Переносит old.ts → new.ts', 'edit', 'old.ts'],
  [move.replace('file_move', 'command'), { executable: 'ls' }, 'Команда: ls', 'cmd', ''],
  [move.replace('move', 'other'), {}, move.replace('move', 'other'), 'other', ''],
])('%s %j shows as "%s"', (name, input, label, kind, object) => {
  expect([toolLabel(name, input), toolActKind(name, input), toolActName(name, input)]).toEqual([
    label,
    kind,
    object,
  ]);
});

test('a long command becomes one line; a key in it is masked, never cut in half', () => {
  const command = `cat <<END\n  export TOKEN=${key}\nEND ${'x'.repeat(150)}`;
  const { label } = toolStepMsg({ id: 'a', name: 'Bash', input: { command } });
  // The limit of 64 counts the ellipsis but not the prefix. The text up to the second END and its
  // space takes 36 characters with the key masked, so 27 of the 150 x's and the ellipsis fill the
  // rest.
  expect(label.replace('Команда: ', '')).toHaveLength(64);
  expect(label).toMatch(/^Команда: cat <<END export TOKEN=\[key\]\*\*\* END x+…$/);
  expect(
    toolStepMsg({ id: 'a', name: 'WebFetch', input: { url: `https://a.b/?q=${key}` } }).label,
  ).not.toContain(key);
});

test('the window hears whether a command may have tested, also where its label is cut', () => {
  // The words "npm test" stand inside a here-document, where they are written to a file and not
  // run. They must not count as a test.
  const document = "cat > ci.yml <<'T'\njobs:\n  - run: npm test\nT\n";
  // The same document gets three endings: nothing more, a command that is no test, and a real test
  // run.
  const runs = ['', 'npx prettier --check . | tail -3', 'npm test | tail -3'].map((end) => {
    const input = { executable: 'bash', argv: ['-c', document + end] };
    // Each script goes once through the agent's shell and once as arguments to bash in the task
    // tool; both must be judged alike.
    return ['Bash', 'mcp__varnolt_task_1__varnolt_command'].map(
      (name) =>
        toolStepMsg({ id: 'a', name, input: name === 'Bash' ? { command: document + end } : input }).runs,
    );
  });
  // Undefined is the case where a test may have run: the step then carries no `runs` value.
  expect(runs).toEqual([
    ['NOTHING', 'NOTHING'],
    ['NO_TEST', 'NO_TEST'],
    [undefined, undefined],
  ]);
});

test('task tools speak the same words for every engine', () => {
  const command = { executable: 'npm', argv: ['run', 5, 'build'] };
  // The number among the arguments is left out, as it is not text.
  expect(taskStepLabel('varnolt_command', command)).toBe('Команда: npm run build');
  const own = { executable: '/p/fees/.venv/bin/python', argv: ['fees.py'], cwd: '/p/fees' };
  // A program inside the working directory is shown relative to it, so /p/fees/.venv/bin/python
  // becomes ./.venv/bin/python.
  expect(taskStepLabel('varnolt_command', own)).toBe('Команда: ./.venv/bin/python fees.py');
  // As the same line is called in the agent's own shell, where it may have been held.
  const line = { executable: '/bin/bash', argv: ['-c', 'npm test | tail'] };
  expect(taskStepLabel('varnolt_command', line)).toBe(toolLabel('Bash', { command: 'npm test | tail' }));
  // Of 90 letters 80 remain, here without an ellipsis.
  expect(taskStepLabel('varnolt_task_question', { question: 'ж'.repeat(90) })).toBe(
    `Вопрос: ${'ж'.repeat(80)}`,
  );
  // Null tells the caller that the tool is not one of the known task tools.
  expect([
    taskStepLabel('varnolt_task_other'),
    taskStepKind('varnolt_file_mkdir'),
    taskStepKind('x'),
  ]).toEqual([null, 'folder', null]);
});

// Runs after each test, also a failed one, so that configured names don't leak into the next.
afterEach(() => configureToolLabels({}));

test("the person's own connections are named as the person named them; only the computer's tools show the screen", () => {
  // A labeller that returns null doesn't know the server, and the label falls back to the next
  // source or the raw name.
  configureToolLabels({
    computerLabel: (server, tool) => (server === 'varnolt_computer' ? `Экран: ${tool}` : null),
    connectionLabel: (server, tool) => (server === 'notes' ? `Заметки: ${tool}` : null),
  });
  const step = (name: string) => toolStepMsg({ id: '1', name, input: {} });
  expect(step('mcp__varnolt_computer__click')).toMatchObject({ label: 'Экран: click', screen: true });
  // Only the first double underscore after the server parts the name, so the tool is still called
  // find__all. The exact match also shows that no `screen` flag is set.
  expect(step('mcp__notes__find__all')).toEqual({
    type: 'tool',
    toolId: '1',
    label: 'Заметки: find__all',
    actKind: 'other',
    actName: '',
  });
  expect(step('mcp__other__do').label).toBe('mcp__other__do');
});

test('a step names its file as the window knows it, also in a project that was chosen through a link', () => {
  // The project lies at /disk/shop but was opened as /linked. The agent reports the real path, and
  // the step must carry the one under the enabled root.
  configurePlaces({ getEnabledRoots: () => ['/linked'], realRootOf: () => '/disk/shop' });
  onTestFinished(() => configurePlaces({ getEnabledRoots: () => [] }));
  const step = toolStepMsg({ id: '1', name: 'Read', input: { file_path: '/disk/shop/Студия/Fair/plan.md' } });
  expect(step).toMatchObject({ files: ['/linked/Студия/Fair/plan.md'] });
});

test("a sub-agent's frames become steps and notes, never answer text", () => {
  const text = { type: 'text', text: `Found ${key}` };
  const use = { type: 'tool_use', id: 't1', name: 'Read', input: { file_path: 'src/a.ts' } };
  const blank = { type: 'text', text: ' \n' };
  // The blank text yields no message at all, and the other two keep the order of their blocks.
  expect(
    subAgentMessages({ type: 'assistant', message: { content: [text, blank, use] } }, claudeToolOutcome),
  ).toMatchObject([
    { type: 'note', text: 'Found [key]***' },
    { type: 'tool', toolId: 't1', actName: 'a.ts', files: ['src/a.ts'] },
  ]);
  const result = (is_error?: boolean | null) => ({ type: 'tool_result', tool_use_id: 't1', is_error });
  const results = [result(null), result(), result(true)];
  expect(subAgentMessages({ type: 'user', message: { content: results } }, claudeToolOutcome)).toMatchObject([
    { type: 'tool_done', toolId: 't1', outcome: 'UNKNOWN', ok: false },
    { outcome: 'SUCCEEDED', ok: true },
    { outcome: 'FAILED', ok: false },
  ]);
  // Content that is a plain string, as in the task given to a sub-agent, holds no blocks and so
  // gives no messages.
  expect(subAgentMessages({ type: 'user', message: { content: 'the task' } }, claudeToolOutcome)).toEqual([]);
});
