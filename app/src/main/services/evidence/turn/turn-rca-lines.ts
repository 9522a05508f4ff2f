// An analysis of a failure is known by its form alone: a cause label, and an evidence label beside or just below it.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };

const EVIDENCE_WITHIN_LINES = 3;

// A label before an ellipsis is the empty template that the door's word shows.
const labelOf = (key: 'rootCause' | 'rootCauseEvidence') =>
  new RegExp(
    String.raw`(?<![\p{L}\p{N}])(?:${words.ru[key]}|${words.en[key]})\s*[:：]\s*(?!…|\.\.\.)(?=\S)`,
    'iu',
  );

const CAUSE = labelOf('rootCause');
const EVIDENCE = labelOf('rootCauseEvidence');

export function hasRootCauseLine(text: unknown): boolean {
  if (typeof text !== 'string') return false;
  const lines = text.replace(/[*`]/g, '').split('\n');
  return lines.some((line, index) => {
    const cause = CAUSE.exec(line);
    if (!cause) return false;
    const rest = line.slice(cause.index + cause[0].length + 1);
    return [rest, ...lines.slice(index + 1, index + 1 + EVIDENCE_WITHIN_LINES)].some((near) =>
      EVIDENCE.test(near),
    );
  });
}
