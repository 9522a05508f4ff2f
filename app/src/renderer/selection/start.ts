import { followOpenText } from '../base/open-text.ts';
import { setupQuotePick } from './quote-pick.ts';
import { wireTranslate } from './translate-popup.ts';
import './selection.css';

/** What a person can do with a selected text. */
export function startSelection(): void {
  followOpenText(document);
  setupQuotePick();
  wireTranslate();
}
