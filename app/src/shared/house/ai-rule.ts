// What an agent is told about house files, made from the same tables that the reader goes by.
import { ARCH_ITEMS } from './estimate/item-codes.ts';
import { ARCH_FURN } from './furniture.ts';
import { ARCH_GARAGE_DOOR } from './geometry.ts';
import { ARCH_MAX, ARCH_ROOM_FIN } from './model.ts';
import { ARCH_BOUNDS } from './read-levels.ts';
import { ARCH_STAGES, archFields, type SetupField } from './setup.ts';
import { ARCH_MORE } from './variants.ts';

/**
 * Joins the two bounds of a measure, so a pair of 100 and 500 reads "100..500". The name is
 * checked against the table's keys: a bound that is renamed there stops the build here, and the
 * rule can't print a stale one.
 */
const range = (name: keyof typeof ARCH_BOUNDS) => ARCH_BOUNDS[name].join('..');

/**
 * Writes one setting in the notation that the rule explains to the agent: the path, then either a
 * number's range or the choices. The two forms must match the sentence before the list in the
 * rule, which says how to read them.
 */
function fieldText(field: SetupField): string {
  // A field without choices is a number, with its least, its most and its default in this order:
  // 100, 500 and 300 read "100..500 (300)". The early return also leaves just choice fields for
  // the code below.
  if (!('opt' in field)) return `${field.p} ${field.num[0]}..${field.num[1]} (${field.num[2]})`;
  // The table goes from a path to its finer variants, each with the main kind it belongs to. A
  // path that has none there gives an empty list, and its kinds are then written plain.
  const catalogue = Object.entries(ARCH_MORE[field.p] ?? {});
  const kinds = field.opt.map((kind) => {
    // Turns the table round, from variant to kind into kind to variants. With a1 and a2 both under
    // a, and none under b, the choices a and b become "a[a1,a2]|b".
    const variants = catalogue.filter(([, main]) => main === kind).map(([variant]) => variant);
    return variants.length > 0 ? `${kind}[${variants.join(',')}]` : kind;
  });
  // The kinds keep the order of the field, which matters: the rule tells the agent that the first
  // one is the default.
  return `${field.p} ${kinds.join('|')}`;
}

/**
 * Lists the kinds with their default sizes in millimetres straight from the furniture table. The
 * rule says that there are no others, so a kind added to the table reaches the agent without a
 * change here.
 */
const itemKinds = () =>
  Object.entries(ARCH_FURN)
    .map(([kind, { w, d }]) => `${kind} ${w}x${d}`)
    .join(', ');

/**
 * Groups the price codes by their unit, so that a unit is written once and not after each code.
 * Codes c1 and c3 per m2 and c2 per pcs read "per m2: c1 c3; per pcs: c2".
 */
function codesByUnit(): string {
  // The codes of all stages go into one list of code and unit; the stage itself is dropped.
  const codes = Object.values(ARCH_ITEMS).flatMap((stage) => Object.entries(stage));
  const having = (unit: string) => codes.filter((code) => code[1] === unit).map(([code]) => code);
  // A set keeps the order in which units first appear, so the text is the same on each run. The
  // units come from the codes themselves, so no group is empty.
  return [...new Set(codes.map(([, unit]) => unit))]
    .map((unit) => `per ${unit}: ${having(unit).join(' ')}`)
    .join('; ');
}

/** A house of one room that passes the check. */
export const ARCH_AI_EXAMPLE =
  '{"app":"varnolt-arch","version":1,"name":"Cabin","site":{"w":20000,"h":25000,"fence":"wood"},"levels":[{"id":"l1","name":"Ground floor","height":3000,' +
  '"walls":[{"id":"w1","a":[7000,9000],"b":[13000,9000],"t":400,"ext":true},{"id":"w2","a":[13000,9000],"b":[13000,14000],"t":400,"ext":true},{"id":"w3","a":[13000,14000],"b":[7000,14000],"t":400,"ext":true},{"id":"w4","a":[7000,14000],"b":[7000,9000],"t":400,"ext":true}],' +
  '"openings":[{"id":"o1","wall":"w3","kind":"door","at":3000,"w":1000,"h":2100,"sill":0},{"id":"o2","wall":"w2","kind":"window","at":2500,"w":1500,"h":1400,"sill":900}],' +
  '"rooms":[{"id":"r1","name":"Bedroom","pts":[[7200,9200],[12800,9200],[12800,13800],[7200,13800]]}],"stairs":[],' +
  '"items":[{"id":"f1","kind":"bed","x":9000,"y":10200,"rot":0},{"id":"f2","kind":"path","x":10000,"y":20500,"w":1000,"d":9000},{"id":"f3","kind":"gate","x":10000,"y":24900}]}]}';

/**
 * The text is put together once, when the module loads, so the helpers and the example above must
 * stay above it. Each entry is one bullet, joined by line breaks. Limits, finishes, kinds,
 * settings, stages and codes come from the tables, but figures written out in the prose, such as
 * the 8000 characters of an edit or the 24 letters of an id, have to be changed by hand. The
 * example must agree with the prose: its wall axis at 7000 with a thickness of 400 puts the room's
 * outline at 7000 + 400 / 2 = 7200.
 */
export const ARCH_AI_RULE: string = [
  '- A house is one JSON file "<name>.arch.json" in the studio folder. The app draws its plan, 3D, facades and estimate from it, and the person edits the same file, so read it again before you change it. Write it only with the varnolt_file_ tools: only they run the house check. Its findings come back as "houseCheck": mend what your change brought in, and a house that you make until it says OK.',
  "- Each varnolt_file_ call may cost the user a card, so change all of one wish in one varnolt_file_edit: old_text runs from the first element that changes to the last. It must stand exactly once in the file and hold at most 8000 characters, so include an element's \"id\", and its neighbour where another floor has the same element; only what lies farther away takes a second call. After an edit by the person the file is indented, one value to a line. The user sees the house change beside the chat: after a small change don't ask for its acceptance (varnolt_task_accept) and don't call the task done, just say what stands where now.",
  '- House lengths are millimetres, as JSON numbers. x runs right (east), y down (south); the plot is (0,0) to (site.w,site.h), and the street runs along its lower edge, or where the gates are. Top level: "app":"varnolt-arch", "version":1, "name", "region", "currency" (where the house is built; "₽" if left out), "site", "levels", "foundation", "roof", "build", "prices". "layoutName" names the open layout, and "alts":[{"name","levels":[...]}] holds the others: leave them alone, but when another layout of the same house is wanted, add it there in full, with all that stands on the plot, and the user opens it in the list above the plan. An id is a string of up to 24 Latin letters, digits, "_" or "-", unique in its list.',
  `- A house level (at most ${ARCH_MAX.levels}, bottom first; the first one stands on the ground, so a cellar can't be drawn, and the user must hear that): id, name, height ${range('height')} and five lists. walls: {id,a:[x,y],b:[x,y],t ${range('thickness')},ext:true|false}; a-b is the wall's axis, outer walls share their end points exactly, partitions end on the axis of another wall. When you move a wall, move the outlines of its rooms, too, and what hangs on it or stands against it. openings: {id,wall,kind:"door"|"window",at,w ${range('openingW')},h ${range('openingH')},sill ${range('sill')}}; "at" is the distance from the wall's end a to the MIDDLE of the opening; a door from ${ARCH_GARAGE_DOOR} wide is a garage's, and a glass door to a terrace a window with sill 0. rooms: {id,name,pts:[[x,y],...]}; the outline runs along the inner faces of the walls, t/2 off their axes; a room may add its own ${Object.entries(
    ARCH_ROOM_FIN,
  )
    .map(([surface, kinds]) => `${surface} ${kinds.join('|')}`)
    .join(
      ', ',
    )}, warm:true. stairs: {id,kind:"straight"|"l"|"u"|"spiral",x,y,w ${range('stairW')},l ${range('stairL')},l2,rot}; a stair stands on the lower of its two levels; x,y is the top-left corner of all of it; at rot 0 it climbs east over the length l, at 90 south, and an "l" then turns right over l2, while a "u" comes back on its right, 2w+100 across; w is the width of a flight, or a spiral's radius. items (at most ${ARCH_MAX.items}): {id,kind,x,y,w,d ${range('item')},rot:0|90|180|270}; x,y is the centre; the back faces north at rot 0, east at 90.`,
  `- House item kinds with their default w x d: ${itemKinds()}. There are no others. Give every room a door or an open side to the next one, every living room a window, furnish all but passages, and lay the plot out on the first level with a gate, a path and site.fence.`,
  `- House settings, the same for all layouts, as nested objects by these paths. A number: least..most (default). A choice: the first is the default; a finer variant in [] may be written in place of its kind. "variants" holds the finer variant by path and wins over what you write: when you change a choice, remove its entry there. ${archFields().map(fieldText).join('; ')}. build.off lists the stages left out of the estimate: ${ARCH_STAGES.join(', ')}.`,
  `- House prices: "prices":{"<code>":{"price":5200,"note":"source and date"}}, for one unit, in the file's currency. The app counts the quantities itself, and no file holds them or the total: where you need that, ask the user to read it out in the section Estimate («Смета»). From a kind to another one prices stay. Where a finer variant comes or goes, move the old material's to "otherPrices":{"<its finer variant, or empty for a kind>":{"<code>":…}} and take the new one's back from there, so that no quote is lost. Never invent a price without saying so in its note. Codes (w_ is labour) ${codesByUnit()}.`,
  `- A small house that passes the check: ${ARCH_AI_EXAMPLE}`,
].join('\n');
