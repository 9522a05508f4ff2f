import './permissions.css';
import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import { answerOpenQuestion, nameAskingChat, onPermClosed, onPermRequest } from './permission-center.ts';

export function startPermissions(): void {
  offer({ answerOpenQuestion, nameAskingChat });
  sundrel()?.onPermRequest(onPermRequest);
  sundrel()?.onPermClosed(onPermClosed);
}
