// The set of A3 sheets, which only paper shows. It is printed from the window that shows the house: in another one a print
// dialog may stand open, which would hold up both.
import './print.css';
import type { HouseModel } from '../../../shared/house/model.ts';
import { studioDocTitle } from '../../../shared/studio-docs.ts';
import { uiDate } from '../../base/dates.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashUnsaved } from '../../base/toast.ts';
import { archPaperName, NO_FIGURE } from '../names.ts';
import type { ArchSheetState } from '../sheet-state.ts';
import { archColorsApply } from '../show.ts';
import { archPrintSheets, type Sheet } from './sheets.ts';

/** The rule stands in the set, so that nothing else is ever printed on A3. */
const PAPER = '@page { size: 420mm 297mm; margin: 0; }';
const LAYOUT_MS = 50;

function titleBlock(house: HouseModel, { title, scale }: Sheet, number: number, total: number): HTMLElement {
  const { name, region } = house;
  const across = (look: string, text: string) =>
    el('tr', look, Object.assign(el('td', '', text), { colSpan: 4 }));
  // In figures alone half the world would read another month.
  const date = uiDate(new Date(), { day: 'numeric', month: 'short', year: 'numeric' });
  const cells = (look: string, texts: string[]) => el('tr', look, ...texts.map((text) => el('td', '', text)));
  return el(
    'table',
    'arch-stamp',
    across('is-house', archPaperName(name || t('arch.newName'), house)),
    across('is-title', title),
    cells(
      'is-dim is-cells',
      ['scale', 'sheet', 'sheets', 'date'].map((caption) => t(`arch.print.${caption}`)),
    ),
    cells('is-cells', [scale ? `1:${scale}` : NO_FIGURE, String(number), String(total), date]),
    across('is-dim', region ? `VARNOLT · ${region}` : 'VARNOLT'),
  );
}

/** The light edge of a letter stands in a PDF as a second letter, so it becomes a picture of its own behind the text. */
function partEdges(set: HTMLElement): void {
  for (const text of set.querySelectorAll('.fp text')) {
    const edge = text.cloneNode(true) as Element;
    edge.classList.add('fp-edge');
    text.before(edge);
  }
}

/** Answers the operation that takes the set away again. */
export function archPrintMount({ m, show, studio }: ArchSheetState): () => void {
  const page = studio.sheet.ownerDocument;
  const pages = archPrintSheets(m, show).map((sheet, index, { length }) => {
    const frame = el(
      'div',
      'arch-frame',
      el('div', 'arch-field', ...sheet.content),
      el('p', 'arch-sheet-note', sheet.note ?? ''),
      titleBlock(m, sheet, index + 1, length),
    );
    return el('section', 'arch-leaf', frame);
  });
  const set = el('div', 'arch-print on-paper paper', el('style', '', PAPER), ...pages);
  archColorsApply(set, show);
  partEdges(set);
  // A dialog that never reported its end has left its set behind.
  page.querySelector('.arch-print')?.remove();
  page.body.append(set);
  return () => set.remove();
}

export function archPrint(sheet: ArchSheetState): void {
  const shown = sheet.studio.sheet.ownerDocument.defaultView ?? window;
  shown.addEventListener('afterprint', archPrintMount(sheet), { once: true });
  setTimeout(() => shown.print(), LAYOUT_MS);
}

export async function archPdf(sheet: ArchSheetState): Promise<void> {
  const remove = archPrintMount(sheet);
  const title = archPaperName(sheet.m.name || studioDocTitle(sheet.studio.file?.name ?? ''), sheet.m);
  const answer = await sundrel()
    .exportChat({ title, doc: 'pdf', ext: 'pdf', window: sheet.studio.stage._detach?.name })
    .catch(() => undefined);
  remove();
  flashUnsaved(answer, t('chat.planDownloadFail'), sheet.studio.sheet);
}
