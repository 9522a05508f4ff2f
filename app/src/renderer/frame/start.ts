import './frame.css';
import { initProjectDrop, openProjectEditor } from './project-editor.ts';
import { initSideDrawers } from './side-drawers.ts';

export function startFrame(): void {
  const drawer = document.getElementById('left-drawer');
  if (!drawer) return;
  initSideDrawers();
  initProjectDrop(drawer);
  const trigger = document.getElementById('new-project');
  trigger?.addEventListener('click', () => openProjectEditor({ trigger }));
}
