// The rail's side of a page's frame: the outline of the selected part, selecting by a press, and typing in the page.
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { typingRest } from '../base/typing-rest.ts';
import { takeNewLook } from './moved-words.ts';
import { followPage } from './page-follow.ts';
import { pageText, studioPartsOf } from './page-parts.ts';
import { FORM_LOOK, pairTwins, takeTyping } from './page-twin.ts';
import { takePastedPhotos } from './pasted-photo.ts';
import { takePastedWords } from './pasted-words.ts';
import { saveTyping } from './studio-save.ts';
import type { StudioFile, StudioState } from './studio-state.ts';
import { keepForms } from './typed-words.ts';

const MARKER = 'data-vnt-part';
const PART_TEXT_MS = 600;
/** Without it the browser lets nobody type in what unfolds, such as a question with its answer. */
const EDIT_UNFOLDED = 'details>*{-webkit-user-modify:read-write}';

/** Runs at the frame's load. `outline` marks the selected part, and `startTyping` opens the texts of the page as it stands. */
export function studioPartsFrame(
  studio: StudioState,
  f: StudioFile,
  frame: HTMLIFrameElement,
  file: Document,
  select: (at: number) => void,
  onFollow: () => void,
) {
  const page = frame.contentDocument;
  if (!page?.body) return undefined;
  const twins = pairTwins(page, file);
  function partsShown(): (Partial<Element> | undefined)[] {
    if (!twins) return studioPartsOf(page as Document);
    const shownOf = new Map([...twins].map(([shown, { node }]) => [node, shown as Partial<Element>]));
    return studioPartsOf(file).map((part) => shownOf.get(part));
  }
  const accent = getComputedStyle(frame).getPropertyValue('--accent');
  const outline = `[${MARKER}]{outline:2px solid ${accent}!important;outline-offset:-2px!important}`;
  // Many a link is stretched over its whole card, and would take the presses on the words below it.
  const openings = '*::before,*::after{pointer-events:none!important}';
  page.head.append(el('style', '', outline + openings + FORM_LOOK));

  // The sheet hears nothing when the focus leaves a frame, and waits for that to show what the disk has by now.
  page.defaultView?.addEventListener('blur', () =>
    frame.dispatchEvent(new Event('focusout', { bubbles: true })),
  );

  const isTyping = () => studio.partText && !f.truncated;

  function selectPressed(event: Event): void {
    if (isTyping()) return;
    event.preventDefault();
    event.stopPropagation();
    const at = partsShown().findIndex((part) => part?.contains?.(event.target as Node));
    if (at >= 0 && at !== studio.partSel) select(at);
  }

  const startTyping = () => {
    if (!twins) return flashStatus(t('studio.parts.noText'), studio.sheet);
    let save = saveTyping(studio, f, pageText(file));
    /** The document's text, for as long as the page shows all of it. */
    let text: string | undefined = f.text;
    const saveTyped = () => {
      text = save(takeTyping(page, file, twins)) ? f.text : undefined;
    };
    const follow = () => {
      if (f.text === text) return;
      const isAll = followPage(page, file, twins, f.text);
      save = saveTyping(studio, f, pageText(file), isAll);
      if (isAll) text = f.text;
      onFollow();
    };
    letType(f, page, saveTyped, follow);
  };

  if (isTyping()) startTyping();
  if (!studio.pick) page.addEventListener('click', selectPressed, true);

  return {
    startTyping,
    outline(): void {
      for (const marked of page.querySelectorAll(`[${MARKER}]`)) marked.removeAttribute(MARKER);
      // What the frame doesn't show, such as an embedded map, is no element there.
      const part = partsShown()[studio.partSel ?? -1];
      part?.setAttribute?.(MARKER, '');
      part?.scrollIntoView?.({ block: 'nearest' });
    },
  };
}

function letType(f: StudioFile, page: Document, save: () => void, follow: () => void): void {
  const rest = typingRest(PART_TEXT_MS, save);
  function studioPartsSyncText(): void {
    if (!rest.waits()) return;
    rest.stop();
    save();
  }
  const flush = async () => {
    studioPartsSyncText();
    if (f.flush !== flush) await f.flush?.();
  };
  page.designMode = 'on';
  page.head.append(el('style', '', EDIT_UNFOLDED));
  page.execCommand('defaultParagraphSeparator', false, 'p');
  keepForms(page);
  takePastedPhotos(page);
  takePastedWords(page);
  const keepLooks = takeNewLook(page);
  f.isTyping = rest.waits;
  f.follow = () => {
    if (rest.waits()) return;
    follow();
    keepLooks();
  };
  page.addEventListener('input', () => {
    rest.typed();
    f.flush = flush;
  });
  // Whatever is pressed next works on the file's text, so that must hold the last letters.
  page.defaultView?.addEventListener('blur', studioPartsSyncText);
}
