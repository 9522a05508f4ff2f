/*
 * Sets up the frame around the page once, when the left drawer is in the document: drawers,
 * project drop, account menu, the settings key, and the notices the preload bridge sends about
 * updates.
 */
import './frame.css';
import { sundrel } from '../base/sundrel.ts';
import { keepUndoInField } from '../base/undo-in-field.ts';
import { onSettingsShortcut, wireAccountMenu } from './account-menu.ts';
import { initProjectDrop, openProjectEditor } from './project-editor.ts';
import { initSideDrawers } from './side-drawers.ts';
import { showUpdateButton, tellUpdateFailed } from './update-window.ts';

export function startFrame(): void {
  const drawer = document.getElementById('left-drawer');
  // Without the drawer nothing below is wired, the update listeners included.
  if (!drawer) return;
  initSideDrawers();
  initProjectDrop(drawer);
  wireAccountMenu(drawer);
  document.addEventListener('keydown', onSettingsShortcut);
  keepUndoInField(document);
  sundrel().onUpdateAvailable(({ version }) => showUpdateButton(version));
  sundrel().onUpdateFailed(tellUpdateFailed);
  const trigger = document.getElementById('new-project');
  trigger?.addEventListener('click', () => openProjectEditor({ trigger }));
}
