// Whether the code in a line was only to find something out. Each function that it calls has to be known to change nothing:
// `seed.run()` may do anything.
const IN_LINE =
  /\bpython[\d.]* (?:- ?)?<<-?\s*(['"]?)(\w+)\1\n([\s\S]*?)\n\2\s*$|\b(?:python[\d.]* -c|node -(?:e|p|pe)) (["'])([\s\S]*)\4\s*$/;
const QUERY =
  /\b(?:sqlite3|psql|mysql|duckdb) [^"'<>|;&]*(["'])\s*(?:select|with|pragma|explain|show)\b([\s\S]*)\1\s*$/i;
const CALLS = /([\p{L}_][\p{L}\p{N}_]*)\s*\(/gu;
const KEYWORDS =
  'if|elif|while|for|in|and|or|not|is|return|yield|lambda|else|assert|print|with|as|import|del|const|of|function|log|require';
const VALUES =
  'len|sum|int|float|str|bool|sorted|list|dict|set|tuple|range|enumerate|zip|max|min|round|abs|any|all|map|filter|next|repr|type|isinstance|format|Decimal|Counter|defaultdict|most_common|date|datetime|timedelta|today|now|strptime|strftime|fromisoformat|isoformat|weekday|Number|String|Set|Map|Date|parse|stringify|parseInt|parseFloat|toFixed|reduce|forEach|some|every|flat|flatMap|slice|includes|push|entries|has|fromEntries';
const TEXTS =
  'split|splitlines|strip|lstrip|rstrip|trim|lower|upper|title|startswith|endswith|startsWith|endsWith|isdigit|join|encode|decode|ljust|rjust|zfill|padEnd|padStart|get|items|keys|values|append|extend|add|update|setdefault|sort|reverse|count|index|indexOf|find|findall|finditer|search|match|matchAll|fullmatch|group|groups|sub|compile|toString';
const FILES =
  'open|read|readline|readlines|read_text|reader|DictReader|load|loads|load_workbook|iter_rows|cell|Document|Path|exists|is_file|is_dir|glob|rglob|iterdir|listdir|walk|getsize|stat|readFileSync|existsSync|readdirSync|statSync|connect|execute|fetchall|fetchone';
const TABLES =
  'read_csv|read_excel|read_json|head|tail|describe|info|groupby|agg|size|mean|median|nunique|unique|value_counts|dropna|fillna|astype|sort_values|reset_index|set_index|merge|isna|notna|isin|to_string|tolist|iterrows|itertuples|to_datetime|to_numeric|between|duplicated';
const READS = new RegExp(`^(?:${[KEYWORDS, VALUES, TEXTS, FILES, TABLES].join('|')})$`);
/** Any other word behind the name may be the way in which it is opened. */
const MAY_WRITE =
  /\bopen\((?:[^,()]|\([^()]*\))*,(?!\s*(?:encoding|newline|errors|["']rb?["']))|\.open\(\s*["'][^r]|\bmode\s*=\s*["'][^r]/;
/** Whoever loads a script of the project runs it, and what a query does that stands in a file only the file tells. */
const RUNS_FILE =
  /\b(?:require|import)\(\s*\\?["'`][./](?![^"'`]*\.json\b)|\bexecute\((?!\W*(?:select|with|pragma|explain|show)\b)/i;
const CHANGES_TABLES = /\b(?:insert|update|delete|create|drop|alter|replace|truncate)\s+\w/i;

export function onlyReadsByCode(line: string): boolean {
  const found = IN_LINE.exec(line);
  const code = found?.[3] ?? found?.[5];
  if ([CHANGES_TABLES, MAY_WRITE, RUNS_FILE].some((change) => change.test(line))) return false;
  if (code === undefined) return QUERY.test(line);
  return [...code.matchAll(CALLS)].every(([, name = '']) => READS.test(name));
}

/** `File "/p/app/main.py", line 3`, `src/main.rs:3:5`: where a file of the project is wrong, but not a library. */
const OWN_FAULT =
  /(?:^|[\s("'])(?!\S*(?:\/lib\/python|node_modules\/))[\w./-]+\.(?:py|rs|go|[cm]?[jt]sx?)(?:", line |:|\)$)/m;

/** `python3 -c "import app.main"` and `cargo run -- --version` ask for no library: they try the project's own code. */
export const tellsOwnFault = (printed: string): boolean => OWN_FAULT.test(printed);
