// The documents, pages and pictures that an answer names, as cards under it. A card shows only once its file is found.
import { fileRef } from '../../shared/file-ref.ts';
import { nameAmong, namesOldVersion } from '../../shared/telling-name.ts';
import { headOf } from '../../shared/utils-text.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { fileName } from '../base/file-names.ts';
import { fileChipFrom } from '../base/render-md/file-chips.ts';
import { escapeHtml } from '../base/render-md/markup.ts';
import { plainMd } from '../base/set-md.ts';
import { answerOf } from '../base/setting-row.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { type FileTarget, fileTargetFrom, findFile, homeOf, openChipFile } from './file-chip-open.ts';
import { linkFolders } from './folder-links.ts';
import { tellApartInProject } from './names-apart.ts';
import { changedIn } from './step-row.ts';

const FILE_CARD_EXT = /\.(md|markdown|html?|png|jpe?g|gif|webp|svg|pdf|design\.json)$/i;
const FILE_CARD_IMG = /\.(png|jpe?g|gif|webp|svg)$/i;
const DESIGN_SYSTEM = /\.design\.json$/i;
const FILE_CARD_MAX = 6;
const AFTER_PAINT_MS = 50;
const FILE_CARD_PREVIEW_CHARS = 900;

function fileCardTargets(titles: readonly string[]): FileTarget[] {
  const targets = new Map<string, FileTarget>();
  for (const target of titles.map(fileTargetFrom)) {
    if (target && FILE_CARD_EXT.test(target.path) && !namesOldVersion(target.path))
      targets.set(target.path, target);
  }
  return [...targets.values()].slice(0, FILE_CARD_MAX);
}

/** Whether one path may stand for the other: a bare name, or a part of a path, is no other file. */
const endsIn = (path: string, other: string) => `/${path}`.endsWith(`/${other}`);

/** Of two files called "manifest.rs" the text names the folder, too. */
function tellApart(chips: readonly HTMLElement[]): void {
  const pathOf = ({ title }: HTMLElement) => fileTargetFrom(title)?.path ?? '';
  const paths = [...new Set(chips.map(pathOf))];
  for (const chip of chips) {
    const path = pathOf(chip);
    const others = paths.filter((other) => !endsIn(path, other) && !endsIn(other, path));
    const name = nameAmong(others, path);
    const shown = chip.querySelector('.md-file-name');
    if (shown && name.includes('/') && name.length > shown.textContent.length) shown.textContent = name;
  }
}

/** `parent letters.py` may well be a command, unless the project has a file of that name. */
async function linkTitledFiles(answer: HTMLElement): Promise<void> {
  for (const mark of answer.querySelectorAll<HTMLElement>('code:not(pre code, .md-file)')) {
    const text = mark.textContent.trim();
    const [file, target] = [fileRef(text, true), fileTargetFrom(text)];
    if (!file || !target || !/\s/.test(target.path)) continue;
    const { real } = await findFile(target, mark);
    if (endsIn(real, target.path) && mark.isConnected)
      mark.outerHTML = fileChipFrom(escapeHtml(text), escapeHtml(file.name), file.ext, file.lines);
  }
}

/** `/export/sites.csv` may be the address of a service. */
async function keepAddresses(answer: HTMLElement): Promise<void> {
  for (const chip of answer.querySelectorAll<HTMLElement>('.md-file[title^="/"]')) {
    const target = fileTargetFrom(chip.title);
    const found = target && (await findFile(target, chip));
    if (found?.reason === 'notFound' && chip.isConnected) chip.replaceWith(el('code', '', chip.title));
  }
}

export function addFileCards(bubble: HTMLElement): void {
  const answer = bubble.querySelector<HTMLElement>('.answer');
  if (!answer || bubble.querySelector('.file-cards')) return;
  const chips = [...answer.querySelectorAll<HTMLElement>('.md-file')];
  tellApart(chips);
  // Only then the answer stands in its chat, which says whose files are meant.
  setTimeout(() => {
    void tellApartInProject(answer);
    const home = homeOf(answer);
    void linkFolders(answer, home, changedIn(bubble, home));
    void linkTitledFiles(answer);
    void keepAddresses(answer);
  }, AFTER_PAINT_MS);
  const pictures = [...answer.querySelectorAll<HTMLElement>('.md-img')].map(({ title }) => title);
  const isShown = (path: string) => pictures.some((shown) => endsIn(shown, path) || endsIn(path, shown));
  const targets = fileCardTargets(chips.map(({ title }) => title)).filter(({ path }) => !isShown(path));
  if (targets.length === 0) return;
  const paths = targets.map(({ path }) => path);
  const row = el('div', 'file-cards');
  answer.after(row);
  // The chat is painted first.
  const fill = () => {
    for (const target of targets) {
      const card = makeFileCard(target, nameAmong(paths, target.path));
      // First: its chat says which project's file is meant.
      row.append(card);
      void fillFileCardPreview(card, target);
    }
  };
  requestAnimationFrame(() => setTimeout(fill, AFTER_PAINT_MS));
}

function makeFileCard(target: FileTarget, shown: string): HTMLElement {
  const { name, path } = target;
  const badge = DESIGN_SYSTEM.test(name) ? 'DS' : (name.split('.').at(-1) ?? '').toUpperCase().slice(0, 4);
  const card: HTMLElement = button(
    `file-card${FILE_CARD_IMG.test(path) ? ' file-card-image' : ''}`,
    firstPress(() => void openChipFile(target, card)),
    el('span', 'file-card-shot', el('span', 'file-card-badge', badge)),
    fileName('file-card-name', shown),
  );
  Object.assign(card, { title: path, hidden: true });
  return card;
}

async function fillFileCardPreview(card: HTMLElement, target: FileTarget): Promise<void> {
  const { real, moved, isBroken } = await findFile(target, card);
  // Nobody could say whether it exists: a press on the card asks again.
  if (isBroken) {
    card.hidden = false;
    return;
  }
  const row = card.parentElement;
  const siblings = [...(row?.children ?? [])] as HTMLElement[];
  const home = homeOf(card);
  // In another project, while the chat's own may have a file of this name, too.
  const isAway = home !== undefined && !real.startsWith(`${home}/`);
  // `out/index.html` was never made, and only another project has an `index.html`.
  const isOther = moved && isAway && !endsIn(real, target.path);
  if (!real || isOther || siblings.some(({ dataset }) => dataset.real === real)) {
    (siblings.length === 1 ? row : card)?.remove();
    return;
  }
  card.dataset.real = real;
  const [[, apart] = []] = (isAway && (await answerOf(() => sundrel().namesApart([real], home)))) || [];
  if (apart) card.querySelector('.file-card-name')?.replaceWith(fileName('file-card-name', apart));
  card.hidden = false;
  // In the frame, so that many cards cost one layout.
  requestAnimationFrame(() => scrollDown(card.closest<HTMLElement>('.agent-history')));
  calls.studioCardTag(card, real);
  // A preview is decoration: without one the card keeps its badge.
  const preview = await previewOf(real, target).catch(() => undefined);
  if (!preview) return;
  preview.inert = true;
  card.querySelector('.file-card-shot')?.replaceChildren(preview);
}

async function previewOf(real: string, { path }: FileTarget): Promise<HTMLElement | null | undefined> {
  if (/\.(pdf|html?)$/i.test(path)) return undefined;
  const file = await sundrel().readFile(real);
  if (file.ok !== true) return undefined;
  if (file.kind === 'image' && file.dataUrl.startsWith('data:image/'))
    return Object.assign(el('img', ''), { src: file.dataUrl, alt: '', decoding: 'async' });
  if (file.kind !== 'text' || !file.content || FILE_CARD_IMG.test(path)) return undefined;
  if (DESIGN_SYSTEM.test(path)) return calls.designSystemPreview(file.content);
  return el('div', 'file-card-page', plainMd(headOf(file.content, FILE_CARD_PREVIEW_CHARS)));
}
