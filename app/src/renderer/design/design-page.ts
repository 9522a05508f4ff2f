// A design system as a designer reads it, edited in place. The host owns the file: it gets the whole text after each edit.
import '../look/studio-kit.css';
import './design.css';
import './design-drawings.css';
import {
  type DesignSystemDoc,
  DS_SCALES,
  dsFileText,
  dsMerge,
  dsThemes,
  parseDesignSystem,
} from '../../shared/design/document.ts';
import { textOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { printAsRead } from '../base/open-text.ts';
import { PRESSED } from '../base/press-over.ts';
import { keepComments, keepFocus, keepScroll, redrawAfterPress } from './keep-place.ts';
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

interface PageOptions {
  /** Without it the page is read-only. */
  readonly onChange?: ((text: string) => void) | undefined;
  readonly onComment?: ((label: string, text: string) => void) | undefined;
  readonly path?: string | undefined;
}

interface ShownPage {
  readonly ctx: PageContext;
  /** What it was built from, or handed over last. */
  text: string;
  options: PageOptions;
  /** Shows a newer text of the file, which another program has written. */
  follow(text: string): void;
}

const shown = new WeakMap<Element, ShownPage>();

/** The fields with words that aren't taken yet. */
const typed = new WeakSet<EventTarget>();

const contentOf = (ctx: PageContext) => [
  el('p', 'ds-intro', textOf(ctx.ds.description)),
  ...[dsPalette, dsRoles, dsFamilySection, dsTypeSection].map((section) => section(ctx)),
  ...DS_SCALES.map((scale) => dsScaleSection(ctx, scale)),
  ...[dsGlass, dsIcons, dsComponents, dsBrand, dsSchemes, dsPatterns, dsGuide, dsVersions].map((section) =>
    section(ctx),
  ),
];

function themeIn(ds: DesignSystemDoc, wanted: string): string {
  const themes = dsThemes(ds);
  return (themes.find(({ id }) => id === wanted) ?? themes[0]).id;
}

function buildPage(text: string, options: PageOptions, theme: string): ShownPage | undefined {
  const ds = parseDesignSystem(text);
  if (!ds) return undefined;
  const top = el('div', 'ds-top');
  const scroller = el('div', 'ds-scroll');
  const page = el('div', 'ds-page', top, scroller);
  let timer = 0;
  let isAwaited = false;

  function follow(): void {
    timer = 0;
    for (const redraw of ctx.followers) redraw();
  }

  function save(): void {
    // A picker may outlive its page, and what it still holds is older than the file.
    if (!page.isConnected) return;
    const own = dsFileText(ds);
    if (news !== undefined) news = dsMerge(made.text, own, news);
    made.text = own;
    made.options.onChange?.(news ?? own);
    // The field that hands this over is just being left: another page would take the focus from the next one.
    setTimeout(takeNews);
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
    const restores = [keepScroll(scroller), keepComments(page), keepFocus(page, PARTS)];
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

  /** What another program has written while a field was being typed in. It is shown once that is left. */
  let news: string | undefined;

  function take(text: string): void {
    news = undefined;
    for (const name of Object.keys(ctx.ds)) delete ctx.ds[name];
    Object.assign(ctx.ds, parseDesignSystem(text));
    made.text = text;
    ctx.theme = themeIn(ctx.ds, ctx.theme);
    rebuild();
  }

  function takeNews(): void {
    const { activeElement } = page.ownerDocument;
    const isTypedIn = page.contains(activeElement) && typed.has(activeElement as Element);
    if (news !== undefined && !isTypedIn) take(news);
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
    theme: themeIn(ds, theme),
  };
  const made: ShownPage = {
    ...{ ctx, text, options },
    follow(text) {
      news = text === made.text ? undefined : text;
      takeNews();
    },
  };
  shown.set(page, made);
  draw();
  page.addEventListener('input', ({ target }) => target && typed.add(target), true);
  page.addEventListener('change', ({ target }) => target && typed.delete(target), true);
  // Whoever leaves a field as it was changes nothing, and the news come in all the same.
  page.addEventListener('focusout', () => setTimeout(takeNews));
  printAsRead(page, () => onPaper(made));
  return made;
}

/** Without the tools: a page that can't be changed. */
function onPaper({ ctx, text, options: { path } }: ShownPage): HTMLElement {
  const page = buildPage(text, { path }, ctx.theme)?.ctx.page ?? '';
  return el('div', 'plan-sheet-page', el('h1', '', textOf(ctx.ds.name)), page);
}

/**
 * Makes the page the content of `box`; false when the text is no design system. A page that shows an older text of the file
 * takes this one over, as soon as nobody is typing in it.
 */
export function showDesignPage(box: HTMLElement, text: string, options: PageOptions): boolean {
  const before = shown.get(box.firstElementChild ?? box);
  if (before && before.ctx.path === options.path && parseDesignSystem(text)) {
    before.options = options;
    before.follow(text);
    return true;
  }
  const made = buildPage(text, options, box.ownerDocument.documentElement.dataset.theme ?? 'dark');
  if (made) box.replaceChildren(made.ctx.page);
  return made !== undefined;
}
