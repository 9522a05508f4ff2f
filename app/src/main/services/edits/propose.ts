// The four kinds of proposal. Registering one writes nothing and asks nobody.
import { basename } from 'node:path';
import { recordOf } from '../../../shared/values.ts';
import { lstatSync } from '../../core/safe/patient-fs.ts';
import type { MadeFile } from '../evidence/runs/native-run-check.ts';
import { AI_TEXT_LIMIT, isTooLong, namesPicture, WRITE_TEXT_LIMIT } from '../files/index.ts';
import type { Writer } from './backups.ts';
import { filmEditProblem } from './film-edit.ts';
import { countOccurrences, type ProposalDraft, type ProposalTable, textAfter } from './proposal-table.ts';
import { checkPath, readCurrent } from './write-belt.ts';

/**
 * Most of these go back to the agent as its answer, so each says what to do next and not only what
 * was wrong.
 */
const WORDS = {
  needOld: '`old_text` is missing: give the exact piece of the file that is to be replaced.',
  needNew: '`new_text` is missing: give the text that takes the place of `old_text`; it may be empty.',
  same: '`old_text` and `new_text` are the same, so nothing would change.',
  longPiece: (limit: number) =>
    `A piece of an edit has at most ${limit} characters. Make the change in smaller pieces.`,
  picture:
    'A picture that read_file left out cannot stand in an edit: its note is not the picture. Change the text before it and the text behind it, each with a call of its own.',
  notFound:
    '`old_text` does not stand in the file. Read the file again, and copy the piece character for character, without line numbers.',
  inNotebook:
    '`old_text` does not stand in the file so: a notebook is JSON, and your reading tool shows only its cells. Read its lines with cat, and copy the piece from there, with each \\" and \\n.',
  notUnique: (count: number) =>
    `\`old_text\` stands in the file ${count} times. Take more of the lines around it, so that it is there only once.`,
  needContent: '`content` is missing: give the whole text of the new file.',
  longContent: 'This is too much for one file. Create it shorter, and write the rest into another one.',
  exists: 'This file exists already. Read it, and change it with varnolt_file_edit.',
  tooMany: 'Too many changes wait for the user. Wait until those calls have answered, then repeat this one.',
};

/**
 * A proposal that waits in the table under proposalId. `houseCheck` is there only when the check
 * had something to say, and such a finding doesn't stop the registration.
 */
export interface Registered {
  readonly ok: true;
  readonly proposal: {
    readonly proposalId: string;
    readonly kind: ProposalDraft['kind'];
    readonly path: string;
    readonly name: string;
    readonly oldText: string;
    readonly newText: string;
    readonly mode?: number;
    readonly made?: MadeFile;
  };
  readonly context: { readonly hash: string | null };
  readonly houseCheck?: string;
}

/**
 * A refusal leaves nothing in the table. It comes without text where there is nothing to explain
 * to an agent, as for a bad mode or a file that has changed since the command ran.
 */
export type Registration = Registered | { readonly ok: false; readonly text?: string };

const notFoundIn = (path: string) => (/\.ipynb$/i.test(path) ? WORDS.inNotebook : WORDS.notFound);
const no = (text?: string): Registration => ({ ok: false, ...(text && { text }) });
/**
 * Only the nine permission bits pass: 0o755 does, 0o4755 with its setuid bit doesn't, nor does a
 * string such as "755".
 */
const isMode = (mode: unknown): mode is number =>
  Number.isInteger(mode) && Number(mode) >= 0 && Number(mode) <= 0o777;
/**
 * lstat doesn't follow links, so a link whose target is gone still counts as something that stands
 * there.
 */
const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined;
/**
 * The optional CR is part of the match, so a line that already ends in CR LF doesn't get a second
 * CR.
 */
const withCrLf = (text: string) => text.replace(/\r?\n/g, '\r\n');

/**
 * Finds an LF without a CR before it. A file that has one beside its CR LF is mixed, and there
 * nothing tells which end a new line should get.
 */
const BARE_LF = /(?<!\r)\n/;

/** An agent is shown the lines of a CR LF file without their CR, and writes them so. One that names a CR has seen them. */
const needsCrLf = (content: string, piece: string) =>
  content.includes('\r\n') && (!content.includes(piece) || !(piece.includes('\r') || BARE_LF.test(content)));

/** "b\r" in place of a line, and "b\r\nc\nd" for it: who has seen the CR may forget it in the lines that are new. */
function withAllCr(content: string, asked: string, wanted: string): [asked: string, wanted: string] {
  if (!asked.includes('\r') || !wanted.includes('\r') || BARE_LF.test(content)) return [asked, wanted];
  // For "b\r" and "b\r\nc\nd" the closing CR is taken off, the inner ends become CR LF, and one CR
  // is put back on both: "b\r" and "b\r\nc\r\nd\r". The LF that follows the piece in the file then
  // completes the last line. When the old piece has no closing CR, the new one loses its own as
  // well.
  const end = asked.endsWith('\r') ? '\r' : '';
  const whole = (text: string) => withCrLf(text.replace(/\r$/, '')) + end;
  return [whole(asked), whole(wanted)];
}

/** What the file held before, and what the turn's earlier edits of houses broke. */
type Earlier = [before?: string, broughtIn?: Set<string>];

/** What is wrong with a house file that holds `text`. */
export type HouseCheck = (path: string, text: string, ...earlier: Earlier) => string;

export function createProposers(table: ProposalTable, checkHouse: HouseCheck) {
  // `leaves` is the whole text that the file would hold. Without it the film check and the house
  // check are both skipped, as for folders, made files and replacements. A film problem refuses
  // before anything enters the table; a house finding only travels along with the proposal.
  function register(draft: ProposalDraft, leaves?: string, ...earlier: Earlier): Registration {
    const { kind, real: path, oldText, newText, mode, hash, made } = draft;
    const problem = leaves !== undefined && filmEditProblem(path, leaves);
    if (problem) return no(problem);
    const houseCheck = leaves === undefined ? '' : checkHouse(path, leaves, ...earlier).trim();
    const proposalId = table.add(draft);
    if (!proposalId) return no(WORDS.tooMany);
    return {
      ok: true,
      proposal: {
        proposalId,
        kind,
        path,
        name: basename(path),
        oldText,
        newText,
        ...(mode !== undefined && { mode }),
        ...(made && { made }),
      },
      context: { hash },
      ...(houseCheck && { houseCheck }),
    };
  }

  // The arguments come unchecked from outside, so types and lengths are tested before the file is
  // read. The piece is then fitted to the line ends of the file, and must stand there exactly
  // once.
  function proposeEdit(args: unknown, broughtIn?: Set<string>): Registration {
    const { path, old_text: asked, new_text: wanted } = recordOf(args);
    const belt = checkPath(path);
    if (!belt.ok) return no(belt.error);
    if (typeof asked !== 'string') return no(WORDS.needOld);
    if (typeof wanted !== 'string') return no(WORDS.needNew);
    if (asked === wanted) return no(WORDS.same);
    if (wanted.length > WRITE_TEXT_LIMIT) return no(WORDS.longPiece(WRITE_TEXT_LIMIT));
    if (asked.length > AI_TEXT_LIMIT) return no(WORDS.longPiece(AI_TEXT_LIMIT));
    if (namesPicture(asked + wanted)) return no(WORDS.picture);
    const current = readCurrent(belt.real);
    if (!current.ok) return no(current.error);

    // An empty file has no piece to name, and can't be created anew either.
    if (asked === '' && current.content !== '') return no(WORDS.needOld);
    // The CR step goes first, as the second one looks at its result. In "a\r\nb\r\n" the piece
    // "a\nb" isn't found as it stands, so both texts get CR LF. The piece "b" is found, but is
    // converted too, so that a new text "b\nc" doesn't bring a bare LF into the file.
    const [piece, text] = withAllCr(current.content, asked, wanted);
    const [oldText, newText] = needsCrLf(current.content, piece)
      ? [withCrLf(piece), withCrLf(text)]
      : [piece, text];
    // Only an empty file gets here with an empty piece. Splitting an empty text by an empty one
    // gives no parts, and the count would be -1.
    const count = oldText === '' ? 1 : countOccurrences(current.content, oldText);
    if (count !== 1) return no(count > 0 ? WORDS.notUnique(count) : notFoundIn(belt.real));
    const draft = { kind: 'edit', real: belt.real, oldText, newText, hash: current.hash } as const;
    // The draft keeps just the piece, while the checks need the whole file as it would be, and for
    // houses also as it was.
    return register(draft, textAfter(draft, current.content), current.content, broughtIn);
  }

  // A mode of null leaves the mode open; any other value must pass isMode. The null hash says that
  // no file was there before.
  function proposeCreate(args: unknown, mode: number | null = null, isMoved = false): Registration {
    const { path, content } = recordOf(args);
    const belt = checkPath(path, isMoved);
    if (!belt.ok) return no(belt.error);
    if (mode !== null && !isMode(mode)) return no();
    if (typeof content !== 'string') return no(WORDS.needContent);
    if (isTooLong(belt.real, content)) return no(WORDS.longContent);
    if (namesPicture(content)) return no(WORDS.picture);
    if (exists(belt.real)) return no(WORDS.exists);
    return register(
      {
        ...{ kind: 'create', real: belt.real, oldText: '', newText: content, hash: null },
        ...{ mode: mode ?? undefined, isMoved },
      },
      content,
    );
  }

  // Here the mode is required, unlike in proposeCreate: a missing one is refused without text.
  function proposeDirectory(args: unknown): Registration {
    const { path, mode } = recordOf(args);
    const belt = checkPath(path, true);
    if (!belt.ok) return no(belt.error);
    if (!isMode(mode) || exists(belt.real)) return no();
    return register({ kind: 'directory', real: belt.real, oldText: '', newText: '', hash: null, mode });
  }

  /** For what a command left in its copy. `beforeRevision` is the digest seen before the command ran. */
  function proposeReplacement(args: unknown, keepsOldOf?: Writer): Registration {
    const { path, content, beforeRevision } = recordOf(args);
    const belt = checkPath(path);
    if (!belt.ok) return no(belt.error);
    if (typeof content !== 'string' || isTooLong(belt.real, content)) return no();
    const current = readCurrent(belt.real);
    if (!current.ok) return no(current.error);
    // The file must still be what it was before the command ran, or the command's text would
    // overwrite a later change. Equal text is refused too, since there is nothing to decide.
    if (current.hash !== beforeRevision || current.content === content) return no();
    const { content: oldText, hash } = current;
    const draft = { kind: 'edit', real: belt.real, oldText, newText: content, hash } as const;
    return register({ ...draft, replaceWhole: true, keepsOldOf });
  }

  /** A picture or a document of a command, new or in the place of an older one. */
  function proposeMade(args: unknown, made: MadeFile, keepsOldOf?: Writer): Registration {
    // Null means that there was no file before the command. A missing revision isn't null: it
    // takes the way of an existing file and matches no digest there.
    const { path, mode, beforeRevision: hash } = recordOf(args);
    const belt = checkPath(path, true);
    if (!belt.ok) return no(belt.error);
    const { real } = belt;
    const draft = { real, oldText: '', newText: '', made } as const;
    if (hash === null)
      return exists(real) || !isMode(mode) ? no() : register({ ...draft, kind: 'create', hash, mode });
    const current = readCurrent(real, true);
    if (!current.ok) return no(current.error);
    // Both texts stay empty here, so the change itself is carried by `made`. With replaceWhole,
    // textAfter doesn't search for the empty piece.
    return current.hash === hash
      ? register({ ...draft, kind: 'edit', hash: current.hash, replaceWhole: true, keepsOldOf })
      : no();
  }

  return { proposeEdit, proposeCreate, proposeDirectory, proposeReplacement, proposeMade };
}
