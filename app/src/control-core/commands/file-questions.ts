// Programs that tell what a file holds, but with another word behind them unpack it, convert it or open an address.
import { tableOf } from './flags.ts';

// Words are parted by a zero byte. Before the first slash, a colon would end the name of a machine or a protocol.
const FILE = String.raw`\0(?![-@]|[^\0/]*:|subfile,)[^\0|]+`;
/** Where a pattern could bring in a name that begins with "-" or "@". */
const NAMED_FILE = String.raw`(?!\0[*?[])${FILE}`;
/** Some programs write the second file that they are given. */
const ONE_FILE = String.raw`(?!\0[^\0]*[*?[])${FILE}`;
/** It holds only its own texts and pictures, so all of it may be printed. */
const OFFICE_FILE = String.raw`${FILE}(?<=\.(?:docx|xlsx|pptx|od[tsp]))`;
/** What is printed of an archive: a pattern could name its secrets without a word of them, but not inside an Office file. */
const MEMBERS = String.raw`(?:\0(?:(?:xl|word|ppt)/[^\0]+|(?!-)[^\0*?[]+))+`;
const TO_TEXT = String.raw`\0(?:(?:-t|--to)\0|--to=)(?:plain|markdown|gfm)|\0--wrap=none`;
const FFPROBE_FLAG = String.raw`\0-(?:hide_banner|show_(?:format|streams|chapters|error)|count_(?:frames|packets)|pretty|sexagesimal|unit|i)`;
const FFPROBE_VALUE = String.raw`\0-(?:v|loglevel|show_entries|select_streams|of|print_format|output_format)\0(?!-)[\w=:,.+]+`;
// Any other word could be an option that writes or runs something.
const PHOTO_TAG =
  '(?:DateTimeOriginal|CreateDate|ImageSize|ImageWidth|ImageHeight|FileSize|FileType|Make|Model|Orientation|Duration|GPSPosition|GPSLatitude|GPSLongitude)';

/** A second file would be the one that it writes. */
const JSON_TOOL = String.raw`\0-m\0json\.tool(?:\0--(?:sort-keys|no-ensure-ascii|compact|tab|json-lines)|\0--indent\0\d+)*(?:${ONE_FILE})?`;

export const FILE_QUESTIONS = tableOf<string>({
  python: JSON_TOOL,
  python3: JSON_TOOL,
  // With -w it rewrites the files.
  gofmt: String.raw`(?:\0-[dels])*(?:${NAMED_FILE})+`,
  tar: String.raw`\0-?(?:[vzjJa]*t[vzjJa]*f${FILE}(?:\0(?!-)[^\0]+)*|(?=\w*x)[vzjJax]*O[vzjJax]*f${FILE}${MEMBERS})`,
  unzip: String.raw`(?:\0-q+)?(?:\0-q*(?:[ltv]|Z1?|Z\0-1)q*${FILE}(?:\0(?!-)[^\0]+)*|\0-q*[pc]q*(?:${OFFICE_FILE}|${FILE}${MEMBERS}))`,
  zipinfo: String.raw`(?:\0-[1lmst]+)?${FILE}(?:\0(?!-)[^\0]+)*`,
  gunzip: String.raw`\0-(?:c|l|t)(?:${FILE})+`,
  '7z': String.raw`\0l${FILE}`,
  unrar: String.raw`\0(?:l|lb|v)${FILE}`,
  // Without the dash behind it, the text would go into a file beside the PDF. With three names it does nothing.
  pdftotext: String.raw`(?:\0-(?:layout|raw|nopgbrk|q)|\0-[fl]\0\d+|\0-enc\0[\w-]+)*(?:${NAMED_FILE}|\0[*?[][^\0]*\.pdf)\0(?:-|/dev/stdout)`,
  pdfimages: String.raw`\0-list${ONE_FILE}`,
  docx2txt: String.raw`${ONE_FILE}\0-`,
  pandoc: String.raw`(?:${TO_TEXT})*(?=\0[^\0]*\.(?:docx|odt|epub|rtf)(?:\0|$))${FILE}(?:${TO_TEXT})*`,
  xlsx2csv: ONE_FILE,
  antiword: ONE_FILE,
  catdoc: FILE,
  // Of a web page it would load the pictures.
  textutil: String.raw`\0-convert\0txt\0-stdout${FILE}\.(?:docx?|odt|rtf)`,
  strings: String.raw`(?:\0-(?:[af]+|n?\d+|e[sSblBL])|\0-n\0\d+|\0-e\0[sSblBL])*(?:${NAMED_FILE})+`,
  ffprobe: `(?:${FFPROBE_FLAG}|${FFPROBE_VALUE})*${FILE}(?:${FFPROBE_FLAG}|${FFPROBE_VALUE})*`,
  // With nothing to make, it only says what it was given.
  ffmpeg: String.raw`(?:\0-hide_banner)?\0-i${ONE_FILE}`,
  mediainfo: String.raw`(?:\0(?:-f|--Full|--Output=(?:JSON|XML|Text)|--Inform=(?:General|Video|Audio|Image);[^\0]*))*(?:${FILE})+`,
  // A playlist (.m3u, .pls) can name a program to run.
  soxi: String.raw`(?:\0-[DrctsbBe])?(?:${FILE}\.(?:wav|mp3|flac|ogg|opus|aiff?|au|amr|gsm|wv))+`,
  afinfo: `(?:${FILE})+`,
  exiftool: String.raw`(?:\0-(?:s|s3|S|j|json|G|G1|n|a|T|${PHOTO_TAG}))*(?:${NAMED_FILE})+`,
  // Other kinds can name further files, or programs that draw them.
  identify: String.raw`(?:\0-(?:ping|quiet|verbose)|\0-format\0(?![-@])[^\0]*)*(?:${NAMED_FILE}\.(?:jpe?g|png|gif|webp|tiff?|bmp|heic|avif))+`,
  sips: String.raw`(?:\0-g\0\w+)+(?:${NAMED_FILE})+`,
  mdls: String.raw`(?:\0-name\0\w+)*(?:${FILE})+`,
});
