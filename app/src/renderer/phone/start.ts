import { sundrel } from '../base/sundrel.ts';
import { addSettingsTab } from '../state/settings.ts';
import { ovrelOpenFreshChat } from './ovrel-new-chat.ts';

export function startPhone(): void {
  addSettingsTab('pult', async ({ onClose }) => (await import('./ovrel-panel.ts')).buildOvrelBlock(onClose));
  sundrel()?.onOvrelNewChat?.((request) => void ovrelOpenFreshChat(request));
}
