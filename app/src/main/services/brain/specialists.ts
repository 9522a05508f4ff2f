// The shipped library of trades. An agent reads a map, then one section at a time: never a whole method.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { applicationFolder } from '../../../control-core/trust/application-folder.ts';
import { codeOf } from '../../../shared/errors.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { cutSections } from './method-sections.ts';

/**
 * One to 64 characters, the first a lowercase letter. No dot or slash fits, so a listed name is a
 * single step down.
 */
const NAME = /^[a-z][a-z0-9-]{0,63}$/;
const MAX_BYTES = 512_000;
const PLACE_CHARS = 120;

/**
 * The code is also set as a property, by which `readText` knows its own refusal again. The `never`
 * type lets a call stand after `??`.
 */
function refuse(code: string): never {
  throw Object.assign(new Error(code), { code });
}

/**
 * A folder that can't be listed counts as empty, so its absence shows up as an unknown id and not
 * as a disk error. Sorting keeps the order the same on every disk.
 */
function foldersIn(folder: string): string[] {
  return orElse(() => readdirSync(folder, { withFileTypes: true }), [])
    .filter((entry) => entry.isDirectory() && NAME.test(entry.name))
    .map(({ name }) => name)
    .sort();
}

/** An id is only ever looked up in a listing, so none can lead out of the library. */
const among = (folder: string, id: unknown, code: string) =>
  foldersIn(folder).find((name) => name === id) ?? refuse(code);

/**
 * `missing` names only a failed read. When `sources.md` is asked for, an absent file gives
 * SPECIALIST_FILE_UNKNOWN, while one of 512,001 bytes keeps SPECIALIST_UNREADABLE: that refusal is
 * thrown inside the `try` and passed on by the `catch`.
 */
function readText(file: string, missing = 'SPECIALIST_UNREADABLE'): string {
  try {
    const bytes = readFileSync(file);
    return bytes.length > MAX_BYTES ? refuse('SPECIALIST_UNREADABLE') : bytes.toString();
  } catch (error) {
    return refuse(codeOf(error) === 'SPECIALIST_UNREADABLE' ? 'SPECIALIST_UNREADABLE' : missing);
  }
}

/**
 * Nothing is kept between calls; each one reads the disk again.
 */
export function openLibrary(root = join(applicationFolder(), 'data', 'specialists')) {
  // The name falls back to the id, and `about` to an empty string, when the passport lacks the
  // expected line. An unreadable passport throws instead.
  function cardOf(id: string) {
    const passport = readText(join(root, id, 'passport.md'));
    const name = /^# (.+)/m.exec(passport)?.[1] ?? id;
    return { id, name, about: /^Specialist ID: `[^`]*`\.\s*(\S.*)/m.exec(passport)?.[1] ?? '' };
  }

  return {
    available: (): boolean => foldersIn(root).length > 0,

    // One unreadable passport fails the whole list, so a caller that must go on needs a fallback.
    list: () => foldersIn(root).map((id) => ({ ...cardOf(id), skills: foldersIn(join(root, id)) })),

    map(specialist?: unknown) {
      if (specialist == null) {
        const shared = readText(join(root, 'shared.md'));
        return { kind: 'catalog', shared, specialists: foldersIn(root).map(cardOf) };
      }
      const id = among(root, specialist, 'SPECIALIST_UNKNOWN');
      const [passport, map] = ['passport.md', 'map.md'].map((file) => readText(join(root, id, file)));
      return { kind: 'specialist', id, passport, map, skills: foldersIn(join(root, id)) };
    },

    // Meant to be called twice: without a section it gives the index with sizes, then with an id
    // from that index the text. The skill is looked up inside the specialist's folder, so the
    // specialist has to be settled first.
    read(specialist: unknown, skillId: unknown, section?: unknown, file: unknown = 'method') {
      const id = among(root, specialist, 'SPECIALIST_UNKNOWN');
      const skill = among(join(root, id), skillId, 'SPECIALIST_SKILL_UNKNOWN');
      // `file` becomes part of a path below, so it must be one of these two words.
      if (file !== 'method' && file !== 'sources') refuse('SPECIALIST_FILE_UNKNOWN');
      const whole = readText(join(root, id, skill, `${file}.md`), 'SPECIALIST_FILE_UNKNOWN');
      const parts = cutSections(whole) ?? refuse('SPECIALIST_UNREADABLE');
      if (section == null) {
        const sections = parts.map(({ text, ...names }) => ({ ...names, characters: text.length }));
        return { kind: 'index', id, skill, file, sections };
      }
      // Ids are compared strictly, so a section `3` is found by the string and not by the number.
      // If two headings share an id, the first one answers.
      const { title, text } =
        parts.find((part) => part.id === section) ?? refuse('SPECIALIST_SECTION_UNKNOWN');
      // `version` is taken from this section's text alone, so an edit elsewhere in the file leaves
      // it as it was.
      return {
        kind: 'section',
        id,
        skill,
        file,
        section,
        title,
        version: sha256Hex(text).slice(0, 16),
        text,
      };
    },
  };
}

export type Library = ReturnType<typeof openLibrary>;

/** What the feed calls a step of the two library tools. */
export function stepLabel(tool: string, input: unknown): string | null {
  if (tool !== 'varnolt_specialist_map' && tool !== 'varnolt_specialist_read') return null;
  const { specialist, skill, section } = recordOf(input);
  // Empty parts drop out together with their dot: `cook`, `soup` and section `3` give `cook · soup
  // / 3`.
  const owner = [specialist, skill].map(textOf).filter(Boolean).join(' · ');
  const place = textOf(section) ? `${owner} / ${section}` : owner;
  // With nothing named, the label stands without a colon.
  return t('main.tool.specialist') + (place && `: ${place.slice(0, PLACE_CHARS)}`);
}
