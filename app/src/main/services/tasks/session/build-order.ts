// Whether the person's message asks for what a build makes, such as "Please build the apps, I'll copy them to the server".
import { NEGATIONS } from '../../../../control-core/words/intent-words.ts';

const ORDERS_BUILD =
  /(?<!\p{L})(?:(?<!(?:i|we|they) )(?:re)?build (?:(?:the|our|my|all|both) (?:\p{L}+ ){0,2})?(?:apps?|project|packages?|site|website|frontend|bundles?|release|everything|it|[\w@.-]+\/\S+)|(?:run|do) the build|(?:make|do) an? (?:\p{L}+ ){0,2}build|сделай(?:те)? (?:\p{L}+ )?сборку|(?:пере)?собер(?:и|ите) (?:\p{L}+ )?(?:проект|сайт|приложени\p{L}|пакет\p{L}*|вс[её]|его)|(?:կառուց|հավաք)(?:իր|եք) (?:\p{L}+ )?(?:հավելված|նախագ|կայք|ծրագ|փաթեթ|ամեն)\p{L}*)(?!\p{L})/iu;
/** Where builders put their output. Reports and caches, which they write beside it, nobody has ordered. */
const BUILD_FOLDER =
  /\/(?:dist|build|out|output|public|_?site|www|lib|bundle|release|target)(?:[-_.][\w-]+)?$/;
export const isBuildFolder = (folder: string): boolean => BUILD_FOLDER.test(folder);

const CLAUSE_ENDS = /[.,;:!?]+(?:\s|$)|\n|\s(?:but|но|բայց)\s/iu;

/** Also in "Copy dist/index.html". A word such as "out" means a folder only with a slash. */
const namesFolder = (text: string, folder: string): boolean =>
  (text.match(/[\w@./-]+/g) ?? [])
    .filter((word) => /\/|^dist\b/.test(word))
    .flatMap((word) => word.split('/').map((_, at, parts) => parts.slice(0, at + 1).join('/')))
    .map((way) => way.replace(/\.+$/, ''))
    .some((way) => way !== '' && `/${folder}`.endsWith(`/${way}`));

/** Then they should hear that what lies in this folder is the old one. */
export const wantsBuild = (text: string, folder: string): boolean =>
  ORDERS_BUILD.test(text.replace(/[՛՜՞]/g, '')) || namesFolder(text, folder);

/** Then it comes into the project. "Build the app, but don't touch dist" forbids that. */
export function ordersBuild(text: string, folder: string): boolean {
  const clauses = text.split(CLAUSE_ENDS).map((clause) => ({
    clause,
    isForbidden: clause
      .toLowerCase()
      .split(/\P{L}+/u)
      .some((word) => NEGATIONS.has(word)),
  }));
  const named = clauses.filter(({ clause }) => namesFolder(clause, folder));
  if (named.length > 0) return !named.some(({ isForbidden }) => isForbidden);
  return (
    isBuildFolder(folder) &&
    clauses.some(({ clause, isForbidden }) => !isForbidden && wantsBuild(clause, folder))
  );
}
