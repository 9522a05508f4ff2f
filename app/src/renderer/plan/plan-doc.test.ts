// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import {
  type PlanDoc,
  planDocLoad,
  planDocMerge,
  planDocNew,
  planDocText,
  planQuoteLabel,
} from './plan-doc.ts';

// The last test switches the language to Russian, and the expected labels depend on it.
beforeEach(() => localStorage.setItem('ui:lang', 'en'));

/** "A+ B" is A done and B to do. */
const list = (text: string) =>
  text
    .split(' ')
    .map((word) => ({ text: word.replace('+', ''), status: word.endsWith('+') ? 'done' : 'todo' }));
/**
 * The reverse of `list`, but only "done" gets a plus: any other status reads as still to do.
 */
const shown = ({ items }: PlanDoc) =>
  items.map(({ text, status }) => text + (status === 'done' ? '+' : '')).join(' ');

const untouched = () => undefined;
/**
 * Stands for a person's edit of the second item, B, which is marked as their own.
 */
const rewrite = (doc: PlanDoc) => void Object.assign(doc.items[1] ?? {}, { text: 'B2', own: true });
const add = (doc: PlanDoc) =>
  void doc.items.splice(1, 0, { text: 'P', status: 'todo', src: null, own: true });
/**
 * Takes the last item, C, out and notes its text in `removed`, so that a later list naming C can't
 * bring it back.
 */
const remove = (doc: PlanDoc) => void doc.removed.push(doc.items.pop()?.text ?? '');

// Each row holds a name, an edit, the agent's lists in the order they arrive, and the final plan.
// In the order row, A B C meets "B+ A N C": A stays ahead of B, the new N lands behind A, and B
// only takes over its status.
test.each([
  ['a rewritten item follows the status', rewrite, ['A+ B+ C'], 'A+ B2+ C'],
  ['a rewritten item stays when the agent drops it', rewrite, ['A'], 'A B2'],
  ['a rewritten item that the agent takes over stands once', rewrite, ['A B2 C', 'A B2+ C'], 'A B2+ C'],
  ['an added item keeps its place', add, ['A X B C'], 'A P X B C'],
  ['an added item that the agent takes over stands once', add, ['A P+ B C'], 'A P+ B C'],
  ['a deleted item does not come back', remove, ['A B C D'], 'A B D'],
  ['the order is the document’s own', untouched, ['B+ A N C'], 'A N B+ C'],
  ['lists told again after a reload end as before', rewrite, ['A B2 C', 'A', 'A B C', 'A B2 C'], 'A B2 C'],
])('%s', (_name, edit, lists, expected) => {
  // The edit comes before the first merge, so every list meets a plan the person has already
  // changed.
  const doc = planDocNew(list('A B C'));
  edit(doc);
  for (const next of lists) planDocMerge(doc, list(next));
  expect(shown(doc)).toBe(expected);
});

test('a damaged stored plan is none, or is read as far as it makes sense', () => {
  const stored = {
    cut: '{"items":[',
    bare: '{"title":"T"}',
    odd: '{"items":[null,{"text":"A"}],"created":1e99}',
  };
  // "cut" is broken JSON and "bare" has no items, so both load as null, like the id that was never
  // stored. "odd" keeps its two items, and its unusable creation time becomes 0.
  for (const [id, text] of Object.entries(stored)) localStorage.setItem(`vnt.planDoc.${id}`, text);
  expect([planDocLoad('cut'), planDocLoad('bare'), planDocLoad('none')]).toEqual([null, null, null]);
  expect(planDocLoad('odd')).toMatchObject({
    created: 0,
    removed: [],
    items: [{ text: '' }, { text: 'A', src: null }],
  });
});

test('a quoted plan is shown by its title and count, also after the language has changed', () => {
  // The null and the empty object leave no line in the text, which is why the label counts 2 items
  // and not 4.
  const text = planDocText(planDocNew([...list('A+'), { text: 'B', status: 'doing' }, null, {}]));
  expect(text).toBe('# Plan\n\n- [x] A\n- [ ] B ← in progress\n');
  const quote = `${t('chat.planEdited')}\n${text}`;
  expect(planQuoteLabel(quote)).toBe('☑ Plan · 1 of 2 done');
  localStorage.setItem('ui:lang', 'ru');
  expect(planQuoteLabel(quote)).toBe('☑ Plan · готово 1 из 2');
  // The plan's text without the edited line before it gets no label, and neither does one under
  // another first line whose checkbox is gone.
  expect([text, `See:\n${text.replace('- [x]', '-')}`].map(planQuoteLabel)).toEqual([undefined, undefined]);
});
