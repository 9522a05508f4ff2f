// Whether the person's message asks for what a build makes, such as "Please build the apps, I'll copy them to the server".
import { NEGATIONS } from '../../../../control-core/words/intent-words.ts';

/** What stands before an order. "When I run pnpm build, the title is missing" is none. */
const ASKS = String.raw`(?<=^|[\n.,;:!?]\s*|(?<!\p{L})(?:please|and|then|now|just|also|(?:can|could|would|will) you|(?<!(?:i|we|they) )run|(?:запусти|выполни)(?:те)?|գործարկ(?:իր|եք)) )`;
const ENDS = String.raw`(?!\p{L})(?=\s*(?:$|[.,;:!?՝։\n-])| (?:again|anew|once|now|please|for|and|in|on|to|so|with)(?!\p{L}))`;
const ORDERS_BUILD = [
  // "Rebuild the shop", "I want you to build apps/shop"
  String.raw`(?<!\p{L})(?<!(?:i|we|they|the|an?|this|that|each|every) )(?:re)?build (?:(?:the|our|my|all|both|everything|it)(?!\p{L})|[\w@.-]+\/\S)`,
  // "Please build." "npm run build, please"
  String.raw`${ASKS}(?:(?:npm|pnpm|yarn|bun|npx|make|cargo|vite) (?:[-\w./:@]+ ){0,4})?(?:re)?build${ENDS}`,
  String.raw`(?<!\p{L})(?:(?<!(?:i|we|they) )(?:run|do|start) the|(?:make|do|need) an? (?:\p{L}+ ){0,2})build(?!\p{L})`,
  String.raw`(?<!\p{L})(?:сделай|запусти|выполни)(?:те)? (?:\p{L}+ )?сборку(?!\p{L})`,
  // Data and reviews are gathered by the same word.
  String.raw`(?<!\p{L})(?:пере)?собер(?:и|ите)(?!\p{L})(?! (?:мне|нам|в|из|(?:\p{L}+ )?(?:данн|информац|отзыв|спис|статист|контакт|ссыл|отч|таблиц)\p{L}*)(?!\p{L}))`,
  String.raw`(?<!\p{L})(?:կառուց(?:իր|եք)(?!\p{L})|հավաք(?:իր|եք) (?:\p{L}+ )?(?:հավելված|նախագ|կայք|խանութ|ծրագ|փաթեթ|ամեն))`,
].map((pattern) => new RegExp(pattern, 'iu'));
const AGAIN =
  /(?<!\p{L})(?:again|once more|anew|the same|ещ[её] раз|снова|заново|то же|նորից|կրկին|նույն\p{L}*)(?!\p{L})/iu;
const TELLS_OF_BUILD =
  /(?<!\p{L})(?:(?:re)?built|(?:new|fresh) build|ready (?:to|for) (?:\p{L}+ )?(?:upload|deploy|publish|copy|ship|release)\p{L}*|(?:пере)?собра(?:н|на|но|ны|л|ла)|сборка (?:готова|обновлена)|готов\p{L}* к (?:загрузк|выкладк|публикаци|деплою)\p{L}*|(?:կառուց|հավաք)(?:ված|վել|եցի)|պատրաստ է (?:վերբեռն|տեղադր|հրապարակ)\p{L}*)(?!\p{L})/iu;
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
  ORDERS_BUILD.some((order) => order.test(text.replace(/[`՛՜՞]/g, ''))) || namesFolder(text, folder);

const orderedIn = new Map<string, Set<string>>();
/** By the chat: the folders whose builds the person has ordered in it. */
export function orderedFolders(conversationRef: string): Set<string> {
  const ordered = orderedIn.get(conversationRef) ?? new Set();
  orderedIn.set(conversationRef, ordered);
  return ordered;
}

/** "The shop is ready to upload" */
export const tellsOfBuild = (answer: string, folder: string): boolean =>
  TELLS_OF_BUILD.test(answer) || namesFolder(answer, folder);

/**
 * Then it comes into the project. "Build the app, but don't touch dist" forbids that. "The same again" means the folders
 * that were `ordered` earlier in the chat.
 */
export function ordersBuild(text: string, folder: string, ordered: ReadonlySet<string>): boolean {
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
    clauses.some(
      ({ clause, isForbidden }) =>
        !isForbidden && (wantsBuild(clause, folder) || (ordered.has(folder) && AGAIN.test(clause))),
    )
  );
}
