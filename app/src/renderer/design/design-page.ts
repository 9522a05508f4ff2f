// A design system as a designer reads it, edited in place. The host owns the file: it gets the whole text after each edit.
import '../look/studio-kit.css';
import './design.css';
import './design-drawings.css';
import { DS_SCALES, dsFileText, dsThemes, parseDesignSystem } from '../../shared/design/document.ts';
import { textOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { printAsRead } from '../base/open-text.ts';
import { PRESSED } from '../base/press-over.ts';
import { keepFocus, keepScroll, redrawAfterPress } from './keep-place.ts';
import type { PageContext } from './page-context.ts';
import { dsTopTools } from './page-top.ts';
import { dsBrand } from './sections/brand.ts';
import { dsPalette, dsRoles } from './sections/colours.ts';
import { dsComponents } from './sections/components.ts';
import { dsFamilySection } from './sections/families.ts';
import { dsGlass } from './sections/glass.ts';
import { dsGuide } from './sections/guide.ts';
import { dsIcons } from './sections/icons.ts';
import { dsScaleSection } from './sections/scales.ts';
import { dsPatterns, dsSchemes } from './sections/scenarios.ts';
import { dsTypeSection } from './sections/text-styles.ts';
import { dsVersions } from './sections/versions.ts';
import { dsTryShow } from './try/try-window.ts';

/** A run of steps redraws what follows from them once. */
const FOLLOW_MS = 200;

/** A control is found again by its place in one of these. */
const PARTS = '.ds-top, .ds-sec';

/** A longer file is read cut, and would not open again: indentation alone must not take it there. */
const READ_LIMIT = 200_000;

interface PageOptions {
  /** Without it the page is read-only. */
  readonly onChange?: ((text: string) => void) | undefined;
  readonly onComment?: ((label: string, text: string) => void) | undefined;
  readonly path?: string | undefined;
}

interface ShownPage {
  readonly ctx: PageContext;
  readonly scroller: HTMLElement;
  /** What it was built from, or handed over last. */
  text: string;
  options: PageOptions;
}

const shown = new WeakMap<Element, ShownPage>();

const contentOf = (ctx: PageContext) => [
  el('p', 'ds-intro', textOf(ctx.ds.description)),
  ...[dsPalette, dsRoles, dsFamilySection, dsTypeSection].map((section) => section(ctx)),
  ...DS_SCALES.map((scale) => dsScaleSection(ctx, scale)),
  ...[dsGlass, dsIcons, dsComponents, dsBrand, dsSchemes, dsPatterns, dsGuide, dsVersions].map((section) =>
    section(ctx),
  ),
];

function buildPage(text: string, options: PageOptions, wantedTheme: string): ShownPage | undefined {
  const ds = parseDesignSystem(text);
  if (!ds) return undefined;
  const top = el('div', 'ds-top');
  const scroller = el('div', 'ds-scroll');
  const page = el('div', 'ds-page', top, scroller);
  const themes = dsThemes(ds);
  let timer = 0;
  let isAwaited = false;

  function follow(): void {
    timer = 0;
    for (const redraw of ctx.followers) redraw();
  }

  function save(): void {
    // A picker may outlive its page, and what it still holds is older than the file.
    if (!page.isConnected) return;
    const indented = dsFileText(ds);
    made.text = indented.length > READ_LIMIT ? JSON.stringify(ds) : indented;
    made.options.onChange?.(made.text);
    window.clearTimeout(timer);
    timer = window.setTimeout(follow, FOLLOW_MS);
  }

  function draw(): void {
    window.clearTimeout(timer);
    ctx.followers = [];
    top.replaceChildren(...dsTopTools(ctx));
    scroller.replaceChildren(...contentOf(ctx));
  }

  function redraw(): void {
    isAwaited = false;
    if (!page.isConnected) return;
    const restores = [keepScroll(scroller), keepFocus(page, PARTS)];
    draw();
    for (const restore of restores) restore();
    dsTryShow(ctx);
  }

  /** A name or a colour that is being given is taken by the very press that leaves it. */
  function rebuild(): void {
    if (isAwaited) return;
    isAwaited = page.ownerDocument.querySelector(PRESSED) !== null;
    if (isAwaited) redrawAfterPress(page, PARTS, redraw);
    else redraw();
  }

  const ctx: PageContext = {
    ...{
      ds,
      page,
      path: options.path,
      onComment: options.onComment,
      save: options.onChange && save,
      rebuild,
    },
    ...{ followers: [], tryOpen: false, trySel: '', tryState: 'normal' },
    theme: (themes.find(({ id }) => id === wantedTheme) ?? themes[0]).id,
  };
  const made = { ctx, scroller, text, options };
  shown.set(page, made);
  draw();
  printAsRead(page, () => onPaper(made));
  return made;
}

/** Without the tools: a page that can't be changed. */
function onPaper({ ctx, text, options: { path } }: ShownPage): HTMLElement {
  const page = buildPage(text, { path }, ctx.theme)?.ctx.page ?? '';
  return el('div', 'plan-sheet-page', el('h1', '', textOf(ctx.ds.name)), page);
}

/**
 * Makes the page the content of `box`; false when the text is no design system. A page that shows this text already
 * stays as it is. One that shows an older text of the file passes on its theme and its place.
 */
export function showDesignPage(box: HTMLElement, text: string, options: PageOptions): boolean {
  const before = shown.get(box.firstElementChild ?? box);
  const same = before?.ctx.path === options.path ? before : undefined;
  if (same?.text === text) {
    same.options = options;
    return true;
  }
  const appTheme = box.ownerDocument.documentElement.dataset.theme ?? 'dark';
  const made = buildPage(text, options, same?.ctx.theme ?? appTheme);
  if (!made) return false;
  const restoreScroll = same && keepScroll(same.scroller);
  box.replaceChildren(made.ctx.page);
  restoreScroll?.(made.scroller);
  return true;
}
