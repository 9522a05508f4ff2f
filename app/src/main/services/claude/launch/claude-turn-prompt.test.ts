/*
 * Checks the text a turn sends: the order of its parts, how much earlier conversation it repeats,
 * and which rules join it. Every test calls the builder directly with plain functions as its
 * dependencies.
 */
import { expect, test } from 'vitest';
import { buildClaudeTurnPrompt } from './claude-turn-prompt.ts';

const deps = {
  getPolicy: () => 'ask',
  getEnabledRoots: () => ['/project'],
  isChatAttachment: () => false,
};
const notes = { kind: 'text', name: 'a "b".md', content: 'one', truncated: false } as const;

const textOf = (prompt: string, { resumed = false, bare = false, missed = 0 } = {}) => {
  const opts = { mode: 'plan', history: [{ role: 'user' as const, text: 'earlier' }], attachments: [notes] };
  const { content } = buildClaudeTurnPrompt(deps, { id: 't', prompt, bare, opts }, resumed, missed);
  return typeof content === 'string' ? content : content.map(({ text }) => text).join('\n');
};

test('the words come last, after what the agent must know of the place', () => {
  const text = textOf('Fix the build');
  // The s flag lets the dots cross line breaks, so this one pattern fixes the order of all parts,
  // and its end anchor keeps the person's words last.
  expect(text).toMatch(
    /earlier.*<file name="a \\"b\\".md">\none.*reading only.*press "Планирование".*choose "Спрашивать".*\/project.*Fix the build$/s,
  );
  expect(text).not.toContain('.design.json');
  // With one earlier message, a resumed session that missed none repeats nothing; one that missed
  // 1 gets that message again.
  expect(textOf('Fix the build', { resumed: true })).not.toContain('earlier');
  expect(textOf('Go on', { resumed: true, missed: 1 })).toContain('earlier');
  expect(textOf('/compact', { resumed: true, bare: true })).toBe('/compact');
});

test('without a project the agent answers as far as it can, and asks for one', () => {
  const { content } = buildClaudeTurnPrompt(
    { ...deps, getEnabledRoots: () => [] },
    { id: 't', prompt: 'Hi', opts: {} },
    false,
  );
  expect(content).toMatch(/answer as far as possible.*switch the project on in the left panel/);
});

test('a request about design brings the design rules', () => {
  expect(textOf('Draw a landing page')).toContain('.design.json');
});
