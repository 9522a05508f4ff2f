// A design system as a document of a chat's studio, which saves it, follows the disk and keeps its undo steps.
import { DS_BRAND_PRESETS, dsRgbaHex } from '../../shared/design/colour.ts';
import { dsMerge } from '../../shared/design/document.ts';
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { pressOver } from '../base/press-over.ts';
import { answerOf } from '../base/setting-row.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { reopenStudio, studioSend } from '../studio/own-chat.ts';
import { studioMenuItems, studioNav, studioTabs, studioTools } from '../studio/studio-head.ts';
import { studioCanUndo, studioSave } from '../studio/studio-save.ts';
import { type StudioFile, type StudioState, studioLive } from '../studio/studio-state.ts';
import type { StudioSheet } from '../studio/studio-table.ts';
import { studioRender } from '../studio/studio-window.ts';
import { dsAddPop } from './controls/add.ts';
import { lineField } from './controls/fields.ts';
import { closeFloat } from './controls/float.ts';
import { note, paintSwatch, pressed } from './controls/parts.ts';
import { dsColorCell } from './controls/picker.ts';
import { renderDesignSheet } from './design-sheet.ts';

/**
 * Draws the system's sheet in the studio window and links it to the file both ways: an edit in the
 * sheet goes through onChange to studioSave, and a text that came from elsewhere comes back
 * through file.follow.
 */
function draw(studio: StudioState, file: StudioFile): void {
  let shown = file.text;
  // Draws anew only if the file's text isn't the one that this sheet drew or last handed to the
  // save. Otherwise the person's own edit would rebuild the sheet under their hands.
  file.follow = () => file.text === shown || studioRender(studio);
  const onChange = (text: string) => {
    shown = text;
    // Asked before the save, because the save itself may bring the first undo step. Asked
    // afterwards, the two states couldn't be told apart.
    const couldUndo = studioCanUndo(studio);
    void studioSave(studio, file, text);
    // The head gets its undo button, but not under a press.
    if (!couldUndo)
      void pressOver(docOf(studio.sheet)).then(() => studio.file === file && studioRender(studio));
  };
  renderDesignSheet({
    ...{ sheet: studio.sheet, file, onChange, remark: (text, quote) => studioSend(studio, text, quote) },
    ...{
      lead: [studioTabs(studio, 'design'), studioNav(studio)],
      tools: studioTools(studio),
      menuItems: () => studioMenuItems(studio),
    },
  });
}

/** The popup that makes a whole system from a name and one colour. */
function create(studio: StudioState, anchor: HTMLElement): void {
  let brand: string = DS_BRAND_PRESETS[0];
  // A colour that dsRgbaHex can't read leaves the last good one in place. The marks compare
  // strings, so a preset lights up only while it is written just as dsRgbaHex gives it back; with
  // no match the person's own cell is marked. It uses presets and own, so the first call has to
  // wait until both exist.
  const choose = (colour: string) => {
    brand = dsRgbaHex(colour) ?? brand;
    for (const swatch of presets) pressed(swatch, swatch.title === brand);
    pressed(own, !presets.some(({ title }) => title === brand));
  };
  const presets = DS_BRAND_PRESETS.map((colour) =>
    named(
      paintSwatch(
        button('swatch', () => choose(colour)),
        colour,
      ),
      colour,
    ),
  );
  const own = dsColorCell(t('ds.roleOwn'), brand, choose);
  const failure = Object.assign(el('p', 'field-error'), { role: 'alert', hidden: true });

  async function make(): Promise<void> {
    // The name field calls this as well, and a disabled button doesn't hold that back: without the
    // check a second call would ask for a second system while the first is still being made.
    if (go.disabled) return;
    // The colour that the picker still holds counts.
    closeFloat('picker');
    go.disabled = true;
    const title = input.value.trim() || t('main.design.myName');
    const answer = await answerOf(() => sundrel().studioDesignNew(studio.folder, title, brand));
    go.disabled = false;
    failure.hidden = answer?.ok === true;
    if (!answer?.ok)
      return failure.replaceChildren(
        t(answer?.error === 'projectOff' ? 'studio.projectOff' : 'mdoc.newFail'),
        answer?.why ? `. ${answer.why}` : '',
      );
    closeFloat('add');
    // The studio may have gone while the answer was awaited; then the new file exists, but nothing
    // is opened.
    if (studioLive(studio)) await reopenStudio(studio, answer.path);
  }

  const { input, box } = lineField(t('main.design.myName'), '', make);
  const go = button('btn primary', make, t('mdoc.newGo'));
  input.ariaLabel = t('mdoc.newName');
  choose(brand);
  const colours = [note(t('mdoc.newBrand')), el('div', 'swatches', ...presets), own];
  dsAddPop(
    anchor,
    el('div', 'ds-new', el('b', '', t('mdoc.new')), note(t('mdoc.newName')), box, ...colours, failure, go),
  );
  input.select();
}

export const designSheet: StudioSheet = { draw, create, merge: dsMerge };
