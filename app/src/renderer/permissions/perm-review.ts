// The action itself under a card's buttons, whole. What can't be read is shown as it came: exact before pretty.
import { readReview } from '../../shared/card-review.ts';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { isRecord, parseRecord, textOf } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import { detailBlock, permDisclosure } from './card-parts.ts';

const EXPLANATION_MAX = 200;
const NAMES_AN_AIM = /чтобы|для\s|нужн|—|\bto\s|\bfor\s|so that/i;

interface ReviewBlock {
  readonly els: readonly HTMLElement[];
  readonly more?: HTMLElement;
  /** Why the agent wants it, in its own words and marked as such. */
  readonly why: string;
  readonly purpose: string;
}

export function permReviewBlock(card: PermissionCard): ReviewBlock {
  const { permId, reviewText = '' } = card;
  const review = readReview(card);
  if (!review) return { els: [detailBlock(reviewText)], why: '', purpose: '' };

  const { record, action, notes } = review;
  const args = typeof record.arguments === 'string' ? parseRecord(record.arguments) : record.arguments;
  const details = JSON.stringify(isRecord(args) ? { ...record, arguments: args } : record, null, 2);
  const { toggle, block } = permDisclosure(t('perm.card.showMore'), details, `${permId}-details`);
  const text = textOf(isRecord(args) && args.description)
    .trim()
    .slice(0, EXPLANATION_MAX);
  return {
    els: [detailBlock(action), ...notes.map((note) => detailBlock(note, 'perm-note')), block],
    more: toggle,
    why: text && (NAMES_AN_AIM.test(text) ? t('perm.card.why', { text }) : t('perm.card.whyMissing')),
    purpose: /^чтобы\s+(.*?)[.!\s]*$/is.exec(text)?.[1] ?? '',
  };
}
