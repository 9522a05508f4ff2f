// The plan's window, and the studio's documents: a text, a page, a design system, a house.
import type { View } from '../walk.ts';
import { studioHands, WINDOW } from './hands.ts';
import { ASKS_FOR_PLAN, type Studios } from './stage.ts';

export function planViews({ page }: Studios): View[] {
  const { at, press, shows, openChat, viewsOf } = studioHands(page);
  const { view } = viewsOf('plan', async () => {
    // With the plan already on view there is nothing to do, so the second view doesn't press the
    // strip again.
    if (await shows('.plan-item-text')) return;
    await openChat();
    await press('.plan-strip-open');
  });
  // The last view of the plan, so its `close` shuts the whole window and not just the note.
  const note = () => press('.plan-comment').then(() => at('.plan-note-input').fill('In two colours'));
  return [view('window'), view('note', note, { close: () => press(`${WINDOW} .win-dot-close`) })];
}

/**
 * The row's own card only: the ghost composer is left out, and so is a card nested deeper.
 */
const CARD = '.composer-row:not(.composer-ghost) > .perm-card';

export function textViews({ page }: Studios): View[] {
  const { at, press, section, doc, viewsOf } = studioHands(page);
  const tiles = viewsOf('docs', () => section('docs'));
  const text = viewsOf('text', () => doc('docs', 'Spring fair', '.studio-md'));
  const site = viewsOf('page', () => doc('design', 'index', '.part-name'));
  const dev = viewsOf('dev', () => section('dev').then(() => at('.dev-browser').waitFor()));
  // One button shows the source and takes it away again, so the same function serves as `open` and
  // `close`.
  const edit = () => press('.studio-edit-btn');
  // Sends the message that makes the agent propose a plan and waits for its card. The turn then
  // stands waiting for a decision, which is why `stop` ends it rather than Escape.
  const askForPlan = async () => {
    await at('.composer .input').fill(ASKS_FOR_PLAN);
    await press('.composer .input');
    await at(CARD).waitFor({ timeout: 120_000 });
  };
  const stop = async () => {
    await press('.send.is-stop');
    // The card must be gone from the page, or the next view would begin with the turn still
    // ending.
    await page.locator(CARD).waitFor({ state: 'detached' });
  };
  return [
    tiles.view(''),
    tiles.popup('intro', () => press('.intro-btn'), '.intro-card'),
    text.view(''),
    text.popup('download', () => press('.studio-download-btn'), '.menu-pop'),
    text.view('source', edit, { close: edit }),
    text.view('plan-card', askForPlan, { within: CARD, close: stop }),
    site.view('', () => press('.part-name', 'Visit')),
    site.popup('comment', () => press('.part-ai'), '.part-ask'),
    dev.view(''),
    dev.popup('server', () => press('.dev-publish'), '.own-server'),
  ];
}

/**
 * Each view enters by `doc`, which returns at once when the system's sections are visible. So the
 * system is opened once, and the views after that only press their own button.
 */
export function designViews({ page }: Studios): View[] {
  const { at, press, section, doc, viewsOf } = studioHands(page);
  const tiles = viewsOf('design', () => section('design'));
  const { view, popup } = viewsOf('system', () => doc('design', 'My system', '.ds-sec'));
  const scrollTo = (name: string) =>
    at(`.ds-sec[data-section="${name}"]`).evaluate((part) => part.scrollIntoView());
  // Trying on is begun by `.ds-try-btn` but ended by this other button.
  const tryOn = () => press('.ds-try-toggle');
  return [
    tiles.popup('new', () => press('.docs-head .primary'), '.ds-new'),
    view('check', () => press('.ds-check-btn')),
    popup('export', () => press('.ds-export'), '.ds-pop'),
    popup('colour', () => press('[data-name="accent"] .ds-colour'), '.ds-pop'),
    {
      ...popup('catalogue', () => press('[data-section="components"] > .ds-add'), '.ds-pop'),
      // Its entries are written into the system as they are named here.
      meant: /^other language/,
    },
    view('passport', () => press('.ds-pass-btn').then(() => scrollTo('components'))),
    view('try', () => press('.ds-try-btn'), { within: '.ds-try', close: tryOn }),
  ];
}

export function houseViews({ page }: Studios): View[] {
  const { at, press, doc, viewsOf } = studioHands(page);
  const { view, popup } = viewsOf('house', () => doc('arch', 'orchard', '.arch-sheet'));
  // The sheet's buttons are found by `data-key`, which doesn't change with the window's language.
  const act = (key: string) => press(`.arch-sheet button[data-key="${key}"]`);
  const stage = (name: string) =>
    view(name, async (say) => {
      // One after the other: the plan must be on the sheet before the menu of stages is opened
      // over it. For `heat` the presses are `plan`, `stage`, then the row labelled
      // `arch.sec.heat`.
      for (const key of ['plan', 'stage']) await act(key);
      await press('.menu-pop .menu-row', say(`arch.sec.${name}`));
    });
  // With `force`, Playwright doesn't wait for the wall to be free of whatever is drawn over it.
  const pickWall = () => at('.fp-wall.is-outer').click({ force: true });
  // The model is ready when `aria-busy` is gone; before that the view would show an unfinished
  // drawing.
  const drawn = () => at('.arch-3d:not([aria-busy])').waitFor({ timeout: 120_000 });
  // `beside-chat` stands first because the next view presses the chat's button to give the plan
  // the whole width. The estimate, at the end, presses it once more to bring the chat back.
  return [
    view('beside-chat', () => act('plan')),
    view('plan', () => act('chat').then(() => act('fit'))),
    view('wall', pickWall),
    popup('stages', () => act('stage'), '.menu-pop'),
    ...['foundation', 'heat', 'furniture'].map(stage),
    view('settings', () => act('set'), { within: '.arch-settings', close: () => act('set') }),
    view('3d', () => act('3d').then(drawn)),
    ...['elev', 'unfold', 'setup'].map((tab) => view(tab, () => act(tab))),
    view('estimate', () => act('estimate'), { close: () => act('chat') }),
  ];
}
