// The pieces of a document's head: the tabs of the sections, "‹ N of M ›", the tools and the download menu.

import { mdToPlainPrompt, withPlainTables } from '../../shared/md-plain.ts';
import { studioDocTitle } from '../../shared/studio-docs.ts';
import { copyToClipboard } from '../base/clipboard.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { menuRow, openMenuPop } from '../base/menu-pop.ts';
import { printIn } from '../base/open-text.ts';
import { redrawMd } from '../base/redraw-md.ts';
import { showInFolder } from '../base/show-in-folder.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus, flashUnsaved } from '../base/toast.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { planIconBtn, planIconText } from '../plan/plan-elements.ts';
import { isSendBusy } from '../send/busy.ts';
import { carriedText, textsAsShown } from './carried-pictures.ts';
import { plainPage } from './page-parts.ts';
import { STUDIO_ICON, STUDIO_KIND_ICON } from './studio-icons.ts';
import { studioCanUndo, studioUndo } from './studio-save.ts';
import type { StudioFile, StudioState } from './studio-state.ts';
import { studioMedia, studioSheets } from './studio-table.ts';
import { studioReload, studioRender, studioWide } from './studio-window.ts';
import { tellUndone, undoKeysOn } from './undo-keys.ts';
import { waitingTexts } from './waiting-texts.ts';

type Sign = keyof typeof STUDIO_ICON;

interface SaveAnswer {
  readonly ok: boolean;
  readonly canceled?: true;
  readonly error?: string;
  /** What the document shows, and what is not in the saved file. */
  readonly missing?: readonly string[];
}

const NAMED_MAX = 5;

const EXPORT_EXT = {
  page: { ext: 'html' },
  arch: { ext: 'arch.json' },
  design: { ext: 'design.json' },
  doc: {},
};

function tool(
  sign: Sign,
  key: string,
  action: (event: MouseEvent) => void,
  isOn?: boolean,
): HTMLButtonElement {
  const made = planIconBtn(`studio-${sign}-btn`, svgIcon(STUDIO_ICON[sign]), t(key), action);
  if (isOn !== undefined) made.ariaPressed = String(isOn);
  return focusKey(made, `studio-${sign}`);
}

/** The tabs that lead to the sections of the Media view. */
export const studioTabs = (studio: StudioState, at: 'docs' | 'design' | 'arch'): HTMLElement | '' =>
  studioMedia.view?.tabs(studio, at) ?? '';

export function studioNav(studio: StudioState): HTMLElement {
  const place = studio.docs.findIndex(({ path }) => path === studio.at);
  const step = (sign: 'prev' | 'next', by: number) => {
    const neighbour = place < 0 ? undefined : studio.docs[place + by];
    const made = tool(sign, `studio.${sign}`, () => {
      studio.at = neighbour?.path ?? studio.at;
      studio.edit = false;
      void studioReload(studio, true);
    });
    made.disabled = !neighbour;
    return made;
  };
  const position = el('span', 'studio-pos', t('studio.pos', { n: place + 1, m: studio.docs.length }));
  const waiting = el('span', 'studio-waiting', t('studio.waiting'));
  waiting.hidden = !waitingTexts().has(studio.file?.path ?? '');
  const nav = el('div', 'studio-nav', step('prev', -1), position, step('next', 1), waiting);
  nav.hidden = studio.docs.length === 0;
  nav.classList.toggle('is-busy', isSendBusy(studio.col));
  return nav;
}

/** The sheet of a design system has a menu of its own, which takes `studioMenuItems`; that of a house has its own undo. */
export function studioTools(studio: StudioState, undo = studioUndo): HTMLElement {
  const toggle = (mode: 'edit' | 'pick' | 'phone', off: string, on: string) => {
    const flip = () => {
      studio[mode] = !studio[mode];
      if (studio.pick) studio.partText = false;
      if (!studio.stale) return studioRender(studio);
      // The disk has changed while the person typed: they stay with this document, in its newest form.
      studio.at = studio.file?.path ?? studio.at;
      void studioReload(studio, true);
    };
    return tool(mode, studio[mode] ? on : off, flip, studio[mode]);
  };
  const kind = studio.file?.kind;
  const stepBack = ({ detail, currentTarget }: MouseEvent) => {
    // Whoever edits a page's texts goes on typing: a space must not press the button again.
    if (detail > 0 && kind === 'page' && studio.partText) (currentTarget as HTMLElement).blur();
    const was = studio.file?.text ?? '';
    undo(studio);
    // A house tells it by itself, where it has no button for the way forward.
    if (kind !== 'arch') tellUndone(studio, was);
  };
  undoKeysOn(studio);
  const wide = tool(
    'wide',
    studio.wide ? 'studio.narrow' : 'studio.wide',
    () => studioWide(studio, !studio.wide),
    studio.wide,
  );
  wide.classList.add('opens-chat');
  const menu = tool('download', 'chat.planDownload', () => openMenuPop(menu, studioMenuItems(studio)));
  return el(
    'div',
    'studio-tools',
    kind === 'doc' && !studio.file?.truncated ? toggle('edit', 'studio.edit', 'studio.view') : '',
    kind === 'page' ? toggle('pick', 'studio.pick', 'studio.pick') : '',
    kind === 'page' ? toggle('phone', 'studio.phone', 'studio.desktop') : '',
    studioCanUndo(studio) ? tool('undo', 'studio.undo', stepBack) : '',
    wide,
    studio.docs.length > 0 && kind !== 'design' ? menu : '',
  );
}

/** A row closes its menu by itself. */
export function studioMenuItems(studio: StudioState): HTMLElement[] {
  const tell = (key: string) => flashStatus(t(key), studio.sheet);
  const saveAs = async (asked: Promise<SaveAnswer>, failKey: string) => {
    const answer = await asked.catch(() => undefined);
    flashUnsaved(answer, t(failKey), studio.sheet);
    const missing = new Set(answer?.missing?.map((path) => path.split(/[/\\]/).at(-1)));
    if (answer?.ok && missing.size > 0) {
      const names = [...missing].slice(0, NAMED_MAX).join(', ');
      flashDismiss(t('studio.savedWithout', { names }), undefined, t('common.close'), studio.sheet);
    }
  };
  const zip = menuRow(null, t('studio.zip'), async () => {
    await studio.file?.flush?.();
    const zipped = async () => {
      const { texts, missing } = await textsAsShown(studio.docs, studio.folder);
      const answer = await sundrel().studioZip(studio.folder, texts);
      return answer.ok || answer.canceled ? { ...answer, missing } : { ok: false, error: answer.why ?? '' };
    };
    await saveAs(zipped(), 'studio.zipFail');
  });
  const f = studio.file;
  if (!f) return [zip];
  const wholeRow = (key: string, action: () => unknown) =>
    menuRow(null, t(key), () => (f.truncated ? tell('studio.cut') : action()));
  const exported = async () => {
    const { text: doc, missing } = await carriedText(f.kind, f.text, studio.folder);
    const title = studioDocTitle(f.name);
    const answer = await sundrel().exportChat({ title, doc, plain: f.text, ...EXPORT_EXT[f.kind] });
    return { ...answer, missing };
  };
  const download = wholeRow(f.kind === 'arch' ? 'studio.dl.arch' : 'studio.dl.file', () =>
    saveAs(exported(), 'chat.planDownloadFail'),
  );
  // How it becomes a PDF or a Word file.
  if (f.kind === 'doc') download.title = t('main.export.textOnly');
  const copy = wholeRow('studio.copy', async () => {
    // It is pasted into a letter or a voice-over, where the marks of Markdown or HTML would be read as words.
    const page = f.kind === 'page' ? plainPage(f.text) : f.text;
    const text = f.kind === 'doc' ? mdToPlainPrompt(withPlainTables(f.text)) : page;
    tell((await copyToClipboard(text)) ? 'studio.copied' : 'copy.failed');
  });
  const reveal = menuRow(null, t('mexport.reveal'), () => showInFolder(f.path, studio.sheet));
  const print = wholeRow('studio.print', () => printIn(studio.sheet));
  const own = studioSheets.get(f.kind)?.menuItems?.(studio, f) ?? [];
  return [
    ...(f.kind === 'design' ? [] : [download]),
    ...own,
    ...(f.kind === 'arch' ? [] : [print]),
    copy,
    reveal,
    zip,
  ];
}

/** It can be dragged into any agent window, where it becomes an attachment. */
function nameOf(file: StudioFile): HTMLElement {
  if (!file.path) return planIconText('plan-doc-name', svgIcon(STUDIO_ICON.studio), t('studio.title'));
  const name = planIconText('plan-doc-name', svgIcon(STUDIO_KIND_ICON[file.kind]), file.name);
  name.title = t('studio.drag');
  name.draggable = true;
  name.dataset.dpath = file.path;
  return name;
}

/** Draws the usual head over a scrolling body, which keeps its place while the document stays the same. */
export function studioDraw(studio: StudioState, file: StudioFile, body: HTMLElement): void {
  const before = studio.sheet.querySelector<HTMLElement>('.studio-scroll');
  const same = before?.dataset.path === file.path ? before : undefined;
  const tabs = studioTabs(studio, file.kind === 'page' ? 'design' : 'docs');
  const head = el(
    'div',
    'plan-sheet-head',
    tabs,
    studioNav(studio),
    nameOf(file),
    el('span', 'spacer'),
    studioTools(studio),
  );
  const scroll = el('div', 'plan-sheet-scroll studio-scroll', body);
  scroll.dataset.path = file.path;
  redrawMd(same, body, () => {
    studio.sheet.replaceChildren(head, scroll);
    return scroll;
  });
}
