// The agent has the person's message already. A pasted table would reach it again with every answer about its task.

/** A page of wishes comes whole: after a compaction the agent may have it only from here. */
const WHOLE_MAX = 8_000;
const SHOWN = { start: 3_000, end: 1_000 };
const HEAD = 200;

/** The same answer, in which a long text stands once, and one that is longer still by its two ends. */
export function toldOnce<Value>(value: Value): Value {
  const told = new Set<string>();
  const short = (_key: string, text: unknown) => {
    if (typeof text !== 'string' || text.length <= SHOWN.end) return text;
    const head = text.slice(0, HEAD);
    if (told.has(head)) return `${head}… [as above]`;
    told.add(head);
    const left = text.length - SHOWN.start - SHOWN.end;
    return text.length <= WHOLE_MAX
      ? text
      : `${text.slice(0, SHOWN.start)}\n… [${left} characters left out: the user's message holds them] …\n${text.slice(-SHOWN.end)}`;
  };
  return value === undefined ? value : JSON.parse(JSON.stringify(value, short));
}
