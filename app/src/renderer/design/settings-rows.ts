// The default system in the Appearance tab, and the workspace's own system in the owner's tab.
import { DS_SUFFIX, parseDesignSystem } from '../../shared/design/document.ts';
import { textOf } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import { answerOf, makeSetRow, messageLine, setCard, setSub, workButton } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { openOverChats } from '../settings/open-over-chats.ts';
import { projectBaseName } from '../state/projects.ts';
import type { SettingsPlace } from '../state/settings.ts';

/**
 * Returns the row at once and fills it in later. Until a path arrives, the name shows the text for
 * none and the open button stays disabled.
 */
export function designSystemRow(place: SettingsPlace): HTMLElement {
  const name = setSub(t('appset.design.none'));
  const message = messageLine();
  // Shared by `fill`, which sets it, and the open button, which reads it at the press.
  let path = '';
  const open = workButton(t('appset.design.open'), () => openOverChats(place, path));
  const create = workButton(t('appset.design.create'), async () => {
    const made = await answerOf(() => sundrel().designCreate());
    // A failure shows the general text, followed by the reason if the answer gives one.
    if (made?.ok) openOverChats(place, made.path);
    else message.fail([t('mdoc.newFail'), made?.why].filter(Boolean).join('. '));
  });
  // Names the system in two steps: first from the file name, then from the document if it can be
  // read. A failed read, or a document without a name, leaves the first in place.
  async function fill(): Promise<void> {
    path = (await answerOf(() => sundrel().designDefaultGet()))?.path ?? '';
    if (!path) return;
    open.disabled = false;
    name.textContent = projectBaseName(path).replace(DS_SUFFIX, '').replaceAll('_', ' ');
    // Agents are told of it also while its project is switched off.
    const file = await answerOf(() => sundrel().readFile(path));
    if (file?.ok && file.kind === 'text')
      name.textContent = textOf(parseDesignSystem(file.content)?.name) || name.textContent;
  }
  // Set before `fill` starts, because `fill` is what turns the button on.
  open.disabled = true;
  void fill();
  return makeSetRow(t('ds.default'), name, create, open, message.line);
}

/**
 * Gives no pane when the bridge has no path to offer.
 */
export async function ownerDesignPane(place: SettingsPlace): Promise<HTMLElement | undefined> {
  const copy = await answerOf(() => sundrel().designAppPath());
  if (!copy?.ok) return undefined;
  const open = workButton(t('appset.design.open'), () => openOverChats(place, copy.path));
  return setCard(makeSetRow(t('appset.owner.dsName'), t('appset.owner.dsSub'), open));
}
