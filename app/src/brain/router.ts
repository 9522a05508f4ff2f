// Which domain of work a request belongs to, by counting its signal words. No model is asked.
import type { Domain, Level } from './brain-types.ts';
import { atFirstUse, loadSignals } from './loader.ts';

const WEIGHTS = { strong: 3, normal: 2, weak: 1 } as const;
const LEVELS = ['strong', 'normal', 'weak'] as const;
const MIN_SCORE = 3;
/** A runner-up with this share of the leader's score makes the choice impossible. */
const TIE_RATIO = 0.75;
/** In a phrase, a word this short must stand whole. */
const SHORT_WORD = 3;

interface SignalTerm {
  readonly term: string;
  readonly weight: number;
}

export const domains = atFirstUse(() => loadSignals());

const normalize = (text: unknown): string =>
  String(text ?? '')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

export const tokensOf = (text: unknown): string[] => normalize(text).split(' ').filter(Boolean);

/** A term is a root, or the roots of consecutive words. */
export function matchSignal(signal: string, tokens: readonly string[]): boolean {
  if (!signal.includes(' ')) return tokens.some((token) => token.startsWith(signal));
  const words = signal.split(' ');
  const fits = (word: string, token = '') =>
    word.length <= SHORT_WORD ? token === word : token.startsWith(word);
  return tokens.some((_, start) => words.every((word, index) => fits(word, tokens[start + index])));
}

/** All languages at once: a person may mix them in one sentence. */
const signalsForLevel = ({ signals, i18n = {} }: Domain, level: Level) =>
  [signals, ...Object.values(i18n)].flatMap((terms) => terms[level] ?? []);

const SIGNAL_LIST_CACHE = new WeakMap<Domain, readonly (SignalTerm & { readonly opening: string })[]>();

/** Every term once, with its strongest weight. */
function signalList(domain: Domain) {
  const cached = SIGNAL_LIST_CACHE.get(domain);
  if (cached) return cached;
  const weights = new Map<string, number>();
  for (const level of LEVELS)
    for (const term of signalsForLevel(domain, level))
      if (!weights.has(term)) weights.set(term, WEIGHTS[level]);
  const list = [...weights].map(([term, weight]) => ({ term, weight, opening: ` ${term.split(' ')[0]}` }));
  SIGNAL_LIST_CACHE.set(domain, list);
  return list;
}

/** Highest score first; equal scores keep the order of the data. */
function scoreDomains(text: unknown, among: readonly Domain[]) {
  const tokens = tokensOf(text);
  // One search in the joined words rules out nearly every term before its words are walked.
  const line = ` ${[...new Set(tokens)].join(' ')}`;
  return among
    .map((record) => {
      const matched = signalList(record)
        .filter(({ term, opening }) => line.includes(opening) && matchSignal(term, tokens))
        .map(({ term, weight }): SignalTerm => ({ term, weight }));
      const score = matched.reduce((sum, { weight }) => sum + weight, 0);
      return { domain: record.id, title: record.title, score, matched };
    })
    .sort((a, b) => b.score - a.score);
}

export function classify(text: unknown, among = domains()) {
  const scored = scoreDomains(text, among);
  const [leader, ...others] = scored;
  const rivals = others.filter(({ score }) => score >= MIN_SCORE);
  if (!leader || leader.score < MIN_SCORE || rivals.some(({ score }) => score >= TIE_RATIO * leader.score)) {
    // One weak word, such as "why is" or "файл", says nothing about the work.
    const candidates = scored
      .filter(({ score }) => score > WEIGHTS.weak)
      .slice(0, 3)
      .map(({ domain, title, score }) => ({ domain, title, score }));
    return { status: 'clarify', candidates, question: questionAbout(candidates) } as const;
  }
  const { domain, title, matched } = leader;
  const total = scored.reduce((sum, { score }) => sum + score, 0);
  const confidence = Math.round((leader.score * 100) / total) / 100;
  const secondary = rivals.map((rival) => rival.domain);
  return { status: 'classified', domain, title, confidence, secondary, matched } as const;
}

function questionAbout(candidates: readonly { readonly title: string }[]): string {
  const titles = candidates.map(({ title }) => title.toLowerCase());
  const last = titles.pop();
  if (last === undefined)
    return 'Не до конца понял задачу. Что нужно сделать — например: текст, дизайн, код, документ или маркетинг?';
  return titles.length === 0
    ? `Уточни, пожалуйста: задача про «${last}»? Опиши чуть подробнее, что нужно сделать.`
    : `Не до конца понял задачу. Это про что: ${titles.join(', ')} или ${last}?`;
}
