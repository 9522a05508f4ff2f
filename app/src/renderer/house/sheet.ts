// A house file in the studio: the head, the row of views, and the open view.
import '../look/studio-kit.css';
import './house.css';
import './drawings.css';
import { archSerialize } from '../../shared/house/file.ts';
import { archMerge } from '../../shared/house/merge.ts';
import { archStarter } from '../../shared/house/starter.ts';
import { ask } from '../base/ask.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t, uiLang } from '../base/i18n.ts';
import { menuRow } from '../base/menu-pop.ts';
import { PRESSED, pressOver } from '../base/press-over.ts';
import { answerOf } from '../base/setting-row.ts';
import { isShortcut } from '../base/shortcuts.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';
import { reopenStudio } from '../studio/own-chat.ts';
import { studioNav, studioTabs, studioTools } from '../studio/studio-head.ts';
import { studioCanUndo } from '../studio/studio-save.ts';
import type { StudioFile, StudioState } from '../studio/studio-state.ts';
import type { StudioSheet } from '../studio/studio-table.ts';
import { studioWide } from '../studio/studio-window.ts';
import { arch3dView } from './3d/view.ts';
import { archButton } from './controls.ts';
import { archLayoutRow } from './layout-row.ts';
import { archPlanView } from './plan/plan-view.ts';
import { archPdf, archPrint } from './print/print.ts';
import { refill } from './refill.ts';
import { ARCH_VIEWS, type ArchSheetState, type ArchView, archRead, archState } from './sheet-state.ts';
import { archColorsApply, archPaper, archShow } from './show.ts';
import { archUndo } from './undo.ts';
import { archElevView } from './views/elevations.ts';
import { archEstimateView } from './views/estimate.ts';
import { archSetupView } from './views/setup.ts';
import { archUnfoldView } from './views/unfoldings.ts';

/** A file that has vanished, with its project's folder for one, is not broken. */
const brokenView: ArchView = ({ studio: { file } }) => ({
  root: el('div', 'pane', el('p', 'empty-state', t(file?.mtimeMs ? 'arch.broken' : 'studio.changedOutside'))),
  redraw() {},
});

const VIEWS: Record<ArchSheetState['tab'] | 'broken', ArchView> = {
  plan: archPlanView,
  '3d': arch3dView,
  elev: archElevView,
  unfold: archUnfoldView,
  setup: archSetupView,
  estimate: archEstimateView,
  broken: brokenView,
};

function viewsRow(sheet: ArchSheetState, onPaper: (on: boolean) => void): HTMLElement[] {
  const { studio } = sheet;
  const tabs = ARCH_VIEWS.map((tab) => {
    const made = archButton(tab, '', { text: t(`arch.view.${tab}`), hint: '' }, () => {
      sheet.tab = tab;
      sheet.redraw();
    });
    return Object.assign(made, { role: 'tab', ariaSelected: String(tab === sheet.tab) });
  });
  const paper = el('label', 'arch-paper', el('span', '', t('arch.paper')), makeSwitch(archPaper(), onPaper));
  paper.querySelector('input')?.setAttribute('aria-label', t('arch.paper'));
  paper.title = t('arch.paper.hint');
  const printLook = { sign: 'print', text: t('arch.print'), hint: t('arch.print.hint') } as const;
  const print = archButton('print', 'btn small quiet', printLook, () => archPrint(sheet));
  print.disabled = sheet.text === undefined;
  const [chat, hint] = studio.wide ? ['arch.chat.show', 'studio.narrow'] : ['arch.chat.hide', 'studio.wide'];
  return [
    Object.assign(el('nav', 'sections views', ...tabs), { role: 'tablist' }),
    el('span', 'spacer'),
    paper,
    el('i', 'tool-sep'),
    print,
    archButton('chat', 'btn small quiet', { sign: 'ask', text: t(chat), hint: t(hint) }, () =>
      studioWide(studio, !studio.wide),
    ),
  ];
}

/** The sheet of one file. It stays while the file is shown, so that focus, scrolling and the 3D scene outlive a redraw. */
function mountSheet(sheet: ArchSheetState) {
  const { studio } = sheet;
  const layouts = el('div', 'arch-layouts');
  const views = el('div', 'studio-head');
  const body = Object.assign(el('div', 'studio-body'), { tabIndex: -1 });
  const root = el('div', 'studio arch-sheet', views, body);
  let open: (ReturnType<ArchView> & { key: string; life: AbortController }) | undefined;
  const tools = el('div', 'studio-tools');
  let canUndo = false;
  const setPaper = (on?: boolean) => body.classList.toggle('paper', archPaper(on));

  function showTools(): void {
    canUndo = studioCanUndo(studio);
    const stepBack = () => {
      archUndo(sheet, false);
      // The arrow goes with the last step, and the keys would go with it.
      takeFocus();
    };
    refill(tools, [...studioTools(studio, stepBack).childNodes]);
  }

  function showView(name: keyof typeof VIEWS): void {
    const key = `${name} ${uiLang()}`;
    if (open?.key !== key) {
      open?.life.abort();
      sheet.show = archShow();
      const life = new AbortController();
      open = { ...VIEWS[name](sheet, life.signal), key, life };
      body.replaceChildren(open.root);
    }
    archColorsApply(body, sheet.show);
    open.redraw();
  }

  /** A button that is no longer of use loses the focus a moment later. */
  const hasFocus = () => {
    const { activeElement } = docOf(root);
    return root.contains(activeElement) && !activeElement?.matches(':disabled');
  };
  const takeFocus = () =>
    (body.querySelector<HTMLElement>('.arch-plan') ?? body).focus({ preventScroll: true });

  sheet.redraw = () => {
    const hadFocus = hasFocus();
    const isRead = sheet.text !== undefined && studio.file?.text === sheet.text;
    if (canUndo !== studioCanUndo(studio)) showTools();
    // A new name moves the buttons beside it, so it waits for a press on one of them.
    if (layouts.matches(PRESSED)) void pressOver(docOf(layouts)).then(() => sheet.redraw());
    else refill(layouts, isRead ? archLayoutRow(sheet) : []);
    refill(views, viewsRow(sheet, setPaper));
    showView(isRead ? sheet.tab : 'broken');
    // The button that was pressed may be gone, and the keys with it.
    if (hadFocus && !hasFocus()) takeFocus();
  };
  root.addEventListener('input', ({ target }) => target && typed.add(target));
  root.addEventListener('change', ({ target }) => target && typed.delete(target));
  // The menu at a right click is for texts: on a drawing it would select the chat behind it.
  root.addEventListener('contextmenu', (event) => {
    if ((event.target as Element).closest('svg, canvas')) event.preventDefault();
  });
  // In every view, at the buttons above it, and in a field whose text is committed.
  for (const part of [root, layouts, tools]) {
    part.addEventListener('keydown', (event) => {
      const isForward = isShortcut(event, 'redoDocument') || isShortcut(event, 'redoDocumentToo');
      if (!(isForward || isShortcut(event, 'undoDocument')) || typed.has(event.target as Element)) return;
      event.preventDefault();
      event.stopPropagation();
      archUndo(sheet, isForward);
      takeFocus();
    });
  }
  studio.sheet.replaceChildren(root);
  return {
    sheet,
    root,
    draw(): void {
      showTools();
      setPaper();
      // The head is on its way to the title bar: the plan must not be measured while it stands above it.
      sheet.redraw();
      root.before(
        el(
          'div',
          'plan-sheet-head',
          studioTabs(studio, 'arch'),
          studioNav(studio),
          layouts,
          el('span', 'spacer'),
          tools,
        ),
      );
    },
    /** The card that opened the house is gone, and the keys with it. */
    takeFreeFocus(): void {
      const { activeElement, body: page } = docOf(root);
      if (!activeElement || activeElement === page) takeFocus();
    },
    end(): void {
      sheet.redraw = () => {};
      open?.life.abort();
    },
  };
}

/** The fields with a text that isn't committed yet. */
const typed = new WeakSet<EventTarget>();

const mounted = new WeakMap<StudioState, ReturnType<typeof mountSheet>>();

function leave(studio: StudioState): void {
  mounted.get(studio)?.end();
  mounted.delete(studio);
}

/**
 * Taken out of the page in the middle of the redraw, a field would commit into a half-built sheet. So it is left first;
 * the answer puts what was half typed back, for a sheet that shows an agent's new text.
 */
function leaveField({ stage }: StudioState): () => void {
  const field = stage.querySelector<HTMLInputElement>(':is(.arch-sheet, .arch-layouts) .field > input:focus');
  const { value = '' } = field ?? {};
  const key = field && typed.has(field) && field.closest<HTMLElement>('[data-key]')?.dataset.key;
  const view = field?.closest<HTMLElement>('.arch-plan, .studio-body');
  if (view) view.focus({ preventScroll: true });
  else field?.blur();
  return () => {
    const same = key && stage.querySelector(`.arch-sheet [data-key="${CSS.escape(key)}"] .field > input`);
    if (!same) return;
    const input = same as HTMLInputElement;
    input.focus();
    input.value = value;
    // A value that a script has set is no change of the person's to the browser.
    input.addEventListener('blur', () => input.dispatchEvent(new Event('change')), { once: true });
  };
}

function renderArchSheet(studio: StudioState, file: StudioFile): void {
  const sheet = archState(studio, file.path);
  const typeOn = leaveField(studio);
  const isNews = sheet.text !== undefined && file.text !== sheet.text;
  if (file.text !== sheet.text) archRead(sheet, file.text);
  if (mounted.get(studio)?.sheet !== sheet || mounted.get(studio)?.root.parentNode !== studio.sheet)
    leave(studio);
  const isOpen = mounted.has(studio);
  const shown = mounted.get(studio) ?? mountSheet(sheet);
  mounted.set(studio, shown);
  shown.draw();
  if (!isOpen) shown.takeFreeFocus();
  if (isNews) typeOn();
}

/** The folder is listed afresh: a file that an agent has just written is never written over. */
async function archNew(studio: StudioState): Promise<void> {
  const listing = await answerOf(() => sundrel().studioList(studio.folder));
  if (!listing?.ok) return flashStatus(listing?.why ?? t('studio.projectOff'), studio.sheet);
  const taken = new Set(listing.docs.map(({ name }) => name.toLowerCase()));
  let name = t('arch.newName');
  for (let n = 2; taken.has(`${name}.arch.json`.toLowerCase()); n++) name = `${t('arch.newName')} ${n}`;
  const path = `${studio.folder}/${name}.arch.json`;
  const written = await ask(() => sundrel().writeFile(path, archSerialize(archStarter(name, t))));
  flashUnsaved(written, t('arch.newFail'), studio.sheet);
  if (written.ok) await reopenStudio(studio, path);
}

export const houseSheet: StudioSheet = {
  draw: renderArchSheet,
  create: archNew,
  leave,
  merge: archMerge,
  menuItems(studio, file) {
    const sheet = archState(studio, file.path);
    return sheet.text === undefined ? [] : [menuRow(null, t('arch.pdf'), () => void archPdf(sheet))];
  },
};
