// Whether the Python in a line was only to find something out. Each function that it calls has to be known to change nothing:
// `seed.run()` may do anything.
const IN_LINE =
  /\bpython[\d.]* (?:- ?)?<<-?\s*(['"]?)(\w+)\1\n([\s\S]*?)\n\2\s*$|\bpython[\d.]* -c (["'])([\s\S]*)\4\s*$/;
const CALLS = /([\p{L}_][\p{L}\p{N}_]*)\s*\(/gu;
const KEYWORDS =
  'if|elif|while|for|in|and|or|not|is|return|yield|lambda|else|assert|print|with|as|import|del';
const VALUES =
  'len|sum|int|float|str|bool|sorted|list|dict|set|tuple|range|enumerate|zip|max|min|round|abs|any|all|map|filter|next|repr|type|isinstance|format|Decimal|Counter|defaultdict|most_common|date|datetime|timedelta|today|now|strptime|strftime|fromisoformat|isoformat|weekday';
const TEXTS =
  'split|splitlines|strip|lstrip|rstrip|lower|upper|title|startswith|endswith|isdigit|join|encode|decode|ljust|rjust|zfill|get|items|keys|values|append|extend|add|update|setdefault|sort|reverse|count|index|find|findall|finditer|search|match|fullmatch|group|groups|sub|compile';
const FILES =
  'open|read|readline|readlines|read_text|reader|DictReader|load|loads|load_workbook|iter_rows|cell|Document|Path|exists|is_file|is_dir|glob|rglob|iterdir|listdir|walk|getsize|stat';
const TABLES =
  'read_csv|read_excel|read_json|head|tail|describe|info|groupby|agg|size|mean|median|nunique|unique|value_counts|dropna|fillna|astype|sort_values|reset_index|set_index|merge|isna|notna|isin|to_string|tolist|iterrows|itertuples|to_datetime|to_numeric|between|duplicated';
const READS = new RegExp(`^(?:${[KEYWORDS, VALUES, TEXTS, FILES, TABLES].join('|')})$`);
/** Any other word behind the name may be the way in which it is opened. */
const MAY_WRITE =
  /\bopen\([^,)]*,\s*(?!encoding|newline|errors|["']rb?["'])|\.open\(\s*["'][^r]|\bmode\s*=\s*["'][^r]/;

export function onlyReadsByCode(line: string): boolean {
  const found = IN_LINE.exec(line);
  const code = found?.[3] ?? found?.[5];
  if (code === undefined || MAY_WRITE.test(code)) return false;
  return [...code.matchAll(CALLS)].every(([, name = '']) => READS.test(name));
}
