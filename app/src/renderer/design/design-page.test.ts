// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { DS_SCALES } from '../../shared/design/document.ts';
import { DS_KINDS } from '../../shared/design/states.ts';
import { smallSystem } from '../../shared/design/testing/small-system.ts';
import { t } from '../base/i18n.ts';
import { followOpenText, printIn } from '../base/open-text.ts';
import { showDesignPage } from './design-page.ts';

followOpenText(document);

/**
 * The text handed over last, parsed. It isn't reset between tests, so it means something only
 * after an edit in the same test.
 */
let saved: ReturnType<typeof smallSystem>;
const onChange = vi.fn((text: string) => {
  saved = JSON.parse(text);
});
const onComment = vi.fn();

/**
 * The new box holds no page yet, so this builds one instead of updating the page of the test
 * before.
 */
function show(ds: unknown, isEditable = true): boolean {
  const box = document.createElement('div');
  document.body.replaceChildren(box);
  return showDesignPage(box, JSON.stringify(ds), isEditable ? { onChange, onComment } : {});
}

/**
 * The cast hides a null: a selector without a match gives null at run time, and some tests expect
 * just that.
 */
const one = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as Found;
const row = (name: string, inner = '') => one(`.ds-row[data-name="${name}"] ${inner}`);
const section = (key: string, inner = '') => one(`[data-section="${key}"] ${inner}`);
const offered = () => [...document.querySelectorAll<HTMLElement>('.ds-pop .menu-row')];
const key = (field: Element, name: string, more = {}) =>
  field.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));

/**
 * Types and leaves the field. The result is read after the handlers have run, so for a refused
 * text it is what took its place. The events don't bubble, but the page listens in the capture
 * phase and still sees them.
 */
function enter(field: HTMLInputElement, value: string): string {
  field.value = value;
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type));
  return field.value;
}

/**
 * The wait lets pending promises, such as the one of the stubbed catalog, settle before the rows
 * are read. An empty label matches the first row, since any text includes ''.
 */
async function add(name: string, label: string): Promise<void> {
  section(name, '> .ds-add').click();
  await new Promise((opened) => setTimeout(opened));
  offered()
    .find(({ textContent }) => textContent?.includes(label))
    ?.click();
}

beforeEach(() => {
  // Clears the recorded calls only: `onChange` goes on filling `saved`.
  vi.clearAllMocks();
  const library = { patterns: [{ name: 'flow', steps: [] }] };
  vi.stubGlobal('sundrel', { designCatalog: async () => ({ ok: true, catalog: {}, library }) });
  show(smallSystem());
});

test('steppers keep their unit and their limits, and a refused text gives way to the last good one', () => {
  row('gap', `[title="${t('ds.less')}"]`).click();
  // With no theme set on the document the page opens in dark, so the step leaves the light value
  // alone.
  expect(saved.spacing.tokens[0]?.value).toEqual({ dark: '0px', light: '4px' });
  // The unit comes from the stored value: '20rem' gives 20 and keeps px. 'wide' has no number, so
  // the last one returns.
  expect(['20rem', 'wide'].map((text) => enter(row('gap', 'input'), text))).toEqual(['20px', '20px']);
  for (const name of ['faint', 'faint', 'faint', 'faint']) row(name, `[title="${t('ds.more')}"]`).click();
  section('icons', `[title="${t('ds.more')}"]`).click();
  expect([saved.opacity.tokens[0]?.value, saved.icons.stroke]).toEqual(['0.3', '1.9']);
  const weight = row('body', '.prop:nth-child(2) input');
  // The weight is held between 100 and 900 at both ends.
  expect(['1000', '50'].map((text) => enter(weight, text))).toEqual(['900', '100']);
  expect(['Manrope', 'a;b'].map((text) => enter(row('ui', 'input'), text))).toEqual(['Manrope', 'Manrope']);
  // The specimen is read without waiting for the delayed followers, so it must change at once. The
  // weight is stored as a number, not as text.
  expect([row('body', '.ds-specimen').style.fontFamily, saved.type.groups[0]?.styles[0]?.fontWeight]).toEqual(
    ['Manrope', 100],
  );
});

test('what an agent writes while a field is being typed in shows once that is left, and both stay', async () => {
  const newer = smallSystem();
  newer.description = 'By the agent';
  // The same box and the same path, so the open page takes the text over instead of being
  // replaced.
  const follow = () =>
    showDesignPage(document.body.firstElementChild as HTMLElement, JSON.stringify(newer), { onChange });
  const field = row('gap', 'input');
  field.focus();
  field.value = '20px';
  // Focus alone doesn't hold the newer text back. Only this event marks the field as being typed
  // in.
  field.dispatchEvent(new Event('input'));
  follow();
  expect([field.isConnected, field.value]).toEqual([true, '20px']);
  // Ends the typing and saves. The edit is merged with the waiting text, so what is handed over
  // already has the agent's description.
  field.dispatchEvent(new Event('change'));
  expect([saved.description, saved.spacing.tokens[0]?.value]).toEqual([
    'By the agent',
    { dark: '20px', light: '4px' },
  ]);
  // The page takes the merged text in a timeout after the save, hence the poll.
  await expect.poll(() => one('.ds-intro').textContent).toBe('By the agent');
  expect(row('gap', 'input').value).toBe('20px');
});

test('a look into the picker changes nothing, and a page that is gone saves nothing', () => {
  row('text', '.ds-colour').click();
  // Any element of the picker will do, as the popup listens for keys on the document.
  key(one('.ds-picker input'), 'Escape');
  row('text', '.ds-colour').click();
  enter(one('.ds-picker .field input'), '#123456');
  // The popup hangs on the body and stays open without its page. Closing it still reports
  // '#123456', but `save` stops at a page that is no longer connected.
  one('.ds-page').remove();
  key(one('.ds-picker input'), 'Escape');
  expect([one('.ds-picker'), onChange.mock.calls]).toEqual([null, []]);
});

test('"+ Add" offers what is missing, under a free name', async () => {
  await add('spacing', '12px');
  expect(saved.spacing.tokens[1]).toEqual({ name: 'spacing-1', value: { dark: '12px', light: '12px' } });
  await add('type', 'body ·');
  await add('glass', t('ds.glass.preset.glass-thin'));
  await add('patterns', t('ds.pat.own'));
  // The library's only scenario is in the system, so the own one comes first.
  await add('patterns', '');
  const lists = [saved.type.groups[0]?.styles, saved.glass.tokens, saved.patterns.tokens];
  // The names come in list order, so this shows both that new items go to the end and that a taken
  // name gets a number.
  expect(lists.map((list) => list?.map(({ name }) => name).join())).toEqual([
    'body,body-2',
    'frost,glass-thin',
    'flow,scenario,scenario-1',
  ]);
  section('families', '> .ds-add').click();
  await new Promise((opened) => setTimeout(opened));
  enter(one('.ds-pop input'), 'georg');
  // Only 'georg' was typed, yet the family is stored as 'georgia'.
  key(one('.ds-pop input'), 'Enter');
  expect(saved.type.families).toHaveProperty('georgia');
  row('flow', '.ds-add').click();
  one('.ds-glossary .row-btn').click();
  expect([saved.patterns.tokens[0]?.steps[1]?.from, saved.guide.glossary]).toEqual(['Saved', [7]]);
});

test('a row is renamed once, sends its comment, and is deleted', () => {
  row('go', '.ds-label').click();
  const field = row('go', '.ds-name input');
  enter(field, 'Main button');
  key(field, 'Enter');
  // Enter has already accepted the name. The late blur reaches the same `accept`, which must not
  // rename or save a second time.
  field.dispatchEvent(new Event('blur'));
  expect(onChange).toHaveBeenCalledOnce();
  row('Main button', '.ds-note').click();
  // The blank comment isn't sent and leaves the field open, so the second round finds it again.
  for (const text of [' ', 'Rounder']) key(Object.assign(one('.ds-comment'), { value: text }), 'Enter');
  expect([onComment.mock.calls, one('.ds-comment')]).toEqual([[['Main button', 'Rounder']], null]);
  row('gray', '.ds-delete').click();
  // The next row has come up under the pointer of a double click.
  row('text', '.ds-delete').dispatchEvent(new MouseEvent('click', { detail: 2 }));
  // 'text' is still there: the second click of a double click deletes nothing.
  expect([row('gray'), saved.color.tokens.map(({ name }) => name)]).toEqual([null, ['bg', 'text']]);
});

test('folds, samples and passports outlive a rebuild', async () => {
  section('palette', '.ds-fold').click();
  section('type', '.ds-fold').click();
  section('type', '.ds-sec-try').click();
  row('go', '.ds-pass-btn').click();
  // Only blanks, which must leave no empty entry in the passport saved below.
  enter(row('go', '.ds-passport textarea'), '  ');
  // Switches to the other theme, which rebuilds the page. The '4px' below is the light value of
  // the gap and proves the switch.
  one('.ds-themes [aria-pressed="false"]').click();
  const stands = [
    section('palette').matches('.is-folded'),
    Boolean(one('.ds-mini-type') && one('.ds-passport')),
  ];
  expect([...stands, row('gap', 'input').value]).toEqual([true, true, '4px']);
  expect(saved.components.tokens[0]?.passport).toEqual({ status: 'beta' });
  enter(row('go', '.ds-passport select'), 'deprecated');
  // The log is redrawn by the followers, 200 ms after the save, so it has to be polled.
  await expect.poll(() => row(t('ds.ver.deprecated'), '.ds-log')?.textContent).toBe('go');
});

test('the try-on panel writes into the chosen state, and a free sample nowhere', () => {
  const field = (name: string) => one(`.ds-try [data-key="${name}"] .num input`);
  const choose = (name: string, value: string) => enter(one(`.ds-try select[title="${t(name)}"]`), value);
  // Read anew at each call, because every edit replaces `saved` as a whole.
  const go = () => saved.components.tokens[0];
  row('go', '.ds-try-btn').click();
  expect([field('opacity').value, field('height').value]).toEqual(['50', '']);
  // Opacity is edited in per cent: '57,5' is read as 57.5, rounded to 58 and stored as '0.58'. A
  // negative width is refused, and 1200 raises the slider's maximum to match.
  expect([
    enter(field('opacity'), '57,5'),
    enter(field('width'), '-5'),
    enter(field('width'), '1200'),
  ]).toEqual(['58', '', '1200']);
  expect([go()?.props, one('[data-key="width"] .slider').max]).toMatchObject([
    { opacity: '0.58', width: '1200px' },
    '1200',
  ]);
  choose('ds.tryState', 'hover');
  enter(one('[data-key="bg"] select'), '{text}');
  // Choosing none must leave no `text` key behind in the hover state.
  enter(one('[data-key="text"] select'), '');
  expect(go()?.states).toEqual({ hover: { bg: '{text}' } });
  // From here on a call would mean that the free sample had been written to the file.
  onChange.mockClear();
  choose('ds.tryWhat', '~line');
  enter(field('size'), '300');
  expect([one('.ds-try-sample').style.width, onChange.mock.calls]).toEqual(['300px', []]);
  // Unlike the free sample, this choice adds a component to the system.
  choose('ds.tryWhat', '{link}');
  expect(saved.components.tokens[1]?.name).toBe('link-1');
});

test('a read-only page has nothing that edits', () => {
  show(smallSystem(), false);
  // The first classes must be missing altogether. Fields, selects and swatches may be there, but
  // read-only or disabled.
  const editing =
    '.ds-add, .ds-delete, .ds-from, button.ds-label, :is(input, textarea):not([readonly]), :is(select, .ds-colour, button.swatch):not([disabled])';
  expect(document.querySelectorAll(editing)).toHaveLength(0);
});

test('every composed key has its text', () => {
  // One token for each scale and one component of each kind, so that none of their texts goes
  // undrawn.
  const scales = DS_SCALES.map((scale) => [scale, { tokens: [{ name: scale, value: '1' }] }]);
  const components = { tokens: DS_KINDS.map((kind) => ({ name: kind, kind })) };
  show({ ...smallSystem(), ...Object.fromEntries(scales), components });
  for (const opener of ['.ds-check-btn', '.ds-export', '.ds-pass-btn']) one(opener).click();
  section('glass', '.ds-sec-try').click();
  const seen = [document.body.innerHTML];
  // The panel shows one component at a time, so its markup is collected after each opening.
  for (const kind of ['button', 'icon', 'switch']) {
    row(kind, '.ds-try-btn').click();
    seen.push(one('.ds-try').innerHTML);
  }
  // Catches a raw key such as ds.delete. Class names such as ds-row have no dot after "ds" and
  // don't match.
  expect(seen.join().match(/\bds\.[\w.]+/g)).toBeNull();
});

test.each([
  ['beside its chat', 'ds-sheet'],
  ['in the file viewer', 'viewer-body'],
])('a system that is open %s is printed with its colours and choices', (_where, host) => {
  const ds = smallSystem();
  // 'ui' comes second on purpose: a copy that lost the choice would fall back to the first option,
  // 'mono'.
  show({ ...ds, type: { ...ds.type, families: { mono: 'Menlo', ui: 'Inter' } } });
  const chat = Object.assign(document.createElement('div'), { className: 'agent-history', tabIndex: 0 });
  const box = document.body.firstElementChild as HTMLElement;
  box.className = host;
  const viewer = Object.assign(document.createElement('div'), { className: 'file-viewer' });
  viewer.append(box);
  document.body.append(chat, viewer);
  // The focus is outside the viewer, so the print must go by the element it is given.
  chat.focus();
  let paper: Element | undefined;
  window.print = () => {
    window.dispatchEvent(new Event('beforeprint'));
    // Cloned between the two events, because the sheet is gone again after `afterprint`.
    paper = one('.on-paper').cloneNode(true) as Element;
    window.dispatchEvent(new Event('afterprint'));
  };
  printIn(viewer);
  expect(paper?.querySelector('h1')?.textContent).toBe(ds.name);
  expect(paper?.querySelectorAll('.swatch').length).toBeGreaterThan(1);
  expect(paper?.querySelector('select')?.value).toBe('ui');
  expect(paper?.querySelector('.ds-add, .ds-acts button')).toBeNull();
  // Only the page on screen is left, and the printed copy has been removed.
  expect(document.querySelectorAll('.ds-page, .on-paper')).toHaveLength(1);
});
