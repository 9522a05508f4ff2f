/*
 * Builds the elements of a permission card: the sentence that says what is asked, notes, answer
 * buttons and details. `askCard` puts them together from the card's data, and each answer goes out
 * through `host.decide`. A review, where there is one, supplies the reasons and the details and
 * takes the place of the raw text and the change. The reply row comes last and starts hidden.
 */
import { onlyAgrees } from '../../shared/agreed-words.ts';
import { MESSAGE_MAX, type PermissionCard } from '../../shared/channels/permissions.ts';
import { permClassOf, permDeed, permRawText, permWhatText } from '../../shared/perm-phrase.ts';
import { permStepsLine } from '../../shared/perm-steps.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { projectAt, projectBaseName, projectTitle, projectWith } from '../state/projects.ts';
import {
  type CardHost,
  cardLine,
  detailBlock,
  hasReview,
  permBtn,
  permDisclosure,
  permLinkBtn,
  setShown,
  wordsField,
} from './card-parts.ts';
import { changedFiles } from './changed-files.ts';
import { permReviewBlock } from './perm-review.ts';

const SHOW_RAW: Readonly<Record<string, string>> = {
  command: 'perm.card.showCmd',
  edit: 'perm.card.showPath',
};

/** The card of a command, an edit or a tool. */
export function askCard(card: PermissionCard, host: CardHost): HTMLElement[] {
  const phrase = permWhatText(card);
  const deed = permDeed(card);
  const review = hasReview(card) ? permReviewBlock(card) : undefined;
  // The raw text is left out when a review or a list of files shows the details. If it is empty
  // there is no disclosure either.
  const raw = review || card.fileCount ? '' : permRawText(card, phrase);
  const showRaw = t(SHOW_RAW[card.kind] ?? 'perm.card.showMore');
  const disclosure = raw ? permDisclosure(showRaw, raw, `${card.permId}-raw`) : undefined;
  // Only a command without a deed takes its purpose from the review. The purpose then becomes the
  // headline in place of the phrase, and the review's `why` is dropped from the notes.
  const purpose = card.kind === 'command' && !deed ? review?.purpose : '';
  const closed = card.closedFiles ? t('perm.card.staysClosed', { files: card.closedFiles }) : '';
  const notes = [permStepsLine(card, deed), purpose ? '' : (review?.why ?? ''), closed].filter(Boolean);
  // One toggle at most, and the review's own goes first.
  const more = review?.more ?? disclosure?.toggle;
  const reply = replyRow(card, host);

  const text = el(
    'div',
    'perm-text',
    cardLine('perm-what', purpose ? t('perm.what.purpose', { purpose }) : phrase),
    ...notes.map((note) => cardLine('perm-steps', note)),
    el('div', 'perm-more', ...placeOf(card), ...grants(card, host), ...(more ? [more] : []), host.queueMark),
  );
  const buttons = el(
    'div',
    'perm-btns',
    permBtn(t('perm.card.allow'), 'primary', () => host.decide({ allow: true })),
    permBtn(t('perm.card.deny'), '', () => host.decide({ allow: false })),
    reply.toggle,
  );
  // A card of many files gets the list of them, even if it has a `change` too.
  const change = card.fileCount
    ? [changedFiles(card)]
    : card.change
      ? [detailBlock(card.change, card.inWords && 'perm-raw is-told')]
      : [];
  // The elements of a review replace both the disclosure and the change, so neither is shown
  // twice.
  const below = review?.els ?? [...(disclosure ? [disclosure.block] : []), ...change];
  return [el('div', 'perm-top', text, buttons), ...below, reply.row];
}

function placeOf(card: PermissionCard): HTMLElement[] {
  // A place that the card brings along goes before one worked out from its path.
  const place = card.typed ?? placeOfEdit(card);
  if (!place) return [];
  const project = projectTitle(projectAt(place.project)) || projectBaseName(place.project);
  // The project "shop" with the folder "src/ui" gives "shop/src/ui". An empty folder is filtered
  // out, so that no slash is left at the end.
  const name = [project, place.folder].filter(Boolean).join('/');
  return [cardLine('', t('perm.card.folder', { name }))];
}

/** A project of many packages has many files of one name. */
function placeOfEdit({ kind, label, detail, movedFrom, fileCount }: PermissionCard) {
  const project = projectWith(detail)?.path;
  // Of many files each names its own folder.
  if (project && fileCount) return { project, folder: '' };
  // The path must end in the label, because the next line cuts off as many characters as the label
  // has.
  if (!project || kind !== 'edit' || movedFrom || !detail.endsWith(`/${label}`)) return undefined;
  // With the project "/home/p", the label "a.ts" and the path "/home/p/src/ui/a.ts", the cut runs
  // from 8 to 5 before the end and gives "src/ui". For a file right in the project the end falls
  // before the start, and the folder is empty.
  return { project, folder: detail.slice(project.length + 1, -label.length - 1) };
}

/** What a yes may open beyond this one action. */
function grants(card: PermissionCard, host: CardHost): HTMLElement[] {
  const found: HTMLElement[] = [];
  if (card.outsideGrant === true)
    found.push(cardLine('perm-grant', t('perm.card.outsideGrant', { dir: card.outsideGrantDir ?? '' })));
  // Without a class there is nothing to name as "such", so the wider yes is not offered.
  const actionClass = permClassOf(card);
  if (!actionClass) return found;
  const hint = t('perm.card.allowRunHint', { what: t(`perm.class.${actionClass}`) });
  const allowSuch = () => host.decide({ allow: true, allSuch: true });
  return [...found, permLinkBtn(t('perm.card.allowRun'), hint, allowSuch)];
}

/** A No with the person's own words: why not, and what to do instead. Who writes a mere "Yes" means the card's yes. */
function replyRow(card: PermissionCard, host: CardHost) {
  const send = () => {
    // Spaces alone count as no message.
    const message = field.value.trim();
    // Agreement is tested first, or a typed "Yes" would go out as a refusal with that word as its
    // reason.
    if (onlyAgrees(card, message)) host.decide({ allow: true });
    else if (message) host.decide({ allow: false, message });
  };
  const field = wordsField(t('perm.card.replyToggle'), t('perm.card.replyPlaceholder'), send);
  field.maxLength = MESSAGE_MAX;
  const row = el('div', 'perm-reply', el('label', 'field', field), permBtn(t('composer.send'), '', send));
  // The card's id keeps the rows of several cards apart.
  row.id = `${card.permId}-reply`;
  const show = (isShown: boolean) => {
    setShown(toggle, row, isShown);
    // The focus goes into the field on opening and back to the toggle on closing, so it is not
    // lost in a hidden row.
    (isShown ? field : toggle).focus();
  };
  const toggle = permBtn(t('perm.card.replyToggle'), 'quiet', () => show(Boolean(row.hidden)));
  // Sets the closed state directly, since `show` would also pull the focus to a card that has just
  // appeared.
  setShown(toggle, row, false);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    // Escape closes just this row; handlers further up the page do not get the key.
    event.stopPropagation();
    show(false);
  });
  return { toggle, row };
}
