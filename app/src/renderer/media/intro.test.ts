// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { STRINGS } from '../../shared/strings-dict.ts';
import { headedLine } from '../media-kit/sheet-card.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { one, openStudioPage, press, textsOf } from '../studio/testing/studio-page.ts';
import { introButton } from './intro.ts';
import { MEDIA_SECTIONS, type SectionName } from './media-state.ts';
import { addMediaSection } from './section-table.ts';

const SEEN = 'varnolt.intro.seen3';

function openSheet() {
  openStudioPage();
  // A stored value that can't be parsed must count as an empty list, so the card appears and its
  // close writes a proper one.
  localStorage.setItem(SEEN, '{broken');
  // `intro.ts` needs only the sheet, and the object itself as the key of its visits.
  const studio = {
    sheet: document.body.appendChild(document.createElement('div')),
  } as unknown as StudioState;
  async function draw(section: SectionName) {
    studio.sheet.replaceChildren(introButton(studio, section));
    // `introButton` greets in a timeout of its own, set before this one, so the card is there when
    // this promise settles.
    await new Promise((done) => window.setTimeout(done));
  }
  return { studio, draw };
}

test('the card of a first visit outlives redraws, and after its close comes only when asked for', async () => {
  const { draw } = openSheet();
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  await draw('docs');
  const card = one('.intro-overlay');
  expect(one<HTMLVideoElement>('.intro-film').src).toMatch(/:\/\/.*assets\/intro\/docs\.mp4$/);
  await draw('docs');
  // The very same element has to stay: a new card would start its film again.
  expect(one('.intro-overlay')).toBe(card);
  expect(document.activeElement).toBe(field);

  one('.intro-overlay .modal-x').focus();
  card.dispatchEvent(new MouseEvent('mousedown'));
  // A press beside the card closes it and gives the focus back to the field that had it before.
  expect(document.activeElement).toBe(field);
  await draw('dev');
  expect([textsOf('.modal-title'), one('.intro-film')]).toEqual([['Development'], null]);
  // The card of 'dev' is removed by this change of section, not closed, so only 'docs' is in the
  // list at the end.
  await draw('docs');
  expect(one('.intro-overlay')).toBeNull();
  one('.intro-btn').click();
  // A second press while the card is open must not add another.
  one('.intro-btn').click();
  expect(textsOf('.modal-title')).toEqual(['Documents']);
  press('Got it');
  expect([one('.intro-overlay'), localStorage.getItem(SEEN)]).toEqual([null, '["docs"]']);
});

test('the video card leads to the guide, and counts as seen', async () => {
  const { studio, draw } = openSheet();
  const guide = vi.fn(async () => {});
  addMediaSection('video', async () => ({ reload: async () => {}, paint() {}, guide }));
  await draw('video');
  press('How to edit');
  await vi.waitFor(() => expect(guide).toHaveBeenCalledWith(studio));
  expect([one('.intro-overlay'), localStorage.getItem(SEEN)]).toEqual([null, '["video"]']);
});

test('every section has a purpose and four to six points with a heading, in each language', () => {
  for (const section of MEDIA_SECTIONS)
    for (const text of Object.values(STRINGS[`intro.${section}.text`] ?? { none: '' }))
      expect(text).toMatch(/^.+(\n.+ — .+){4,6}$/);
  // Only the first dash parts the heading from the rest, which then begins with a capital.
  expect([headedLine('Plain'), headedLine('Cut — press S — once')[1]]).toEqual([['Plain'], 'Press S — once']);
});
