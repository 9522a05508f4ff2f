// A system tells of its voices only a name, in its own language, and a language tag. The rest stands here.

interface SystemVoice {
  readonly name: string;
  readonly lang: string;
}

const names = (list: string): ReadonlySet<string> => new Set(list.split(' '));

const VOICE_FEMALE = names(
  'milena милена katya катя samantha саманта victoria allison ava susan zoe karen карен moira мойра tessa тесса ' +
    'fiona serena серена kate кейт kathy кэти matilda матильда stephanie стефани nicky vicki vicky princess',
);
/** The voices of espeak-ng are named after their languages. */
const VOICE_MALE = names(
  'yuri юрий alex алекс daniel дэниэл tom том evan эван nathan нейтан oliver оливер aaron аарон lee ли rishi риши ' +
    'fred фред russian english',
);
const READ_VOICE_ALLOW = names(
  'milena милена katya катя samantha саманта allison ava susan zoe karen карен serena серена kate кейт ' +
    'yuri юрий daniel дэниэл tom том evan эван nathan нейтан oliver оливер russian english',
);

const QUALITY: readonly (readonly [mark: RegExp, rank: number])[] = [
  [/premium|высшее качество/i, 4],
  [/enhanced|улучшенн|siri/i, 3],
  // Before the regional voices of espeak-ng, which its list names first.
  [/^(?:russian|english(?: \((?:america|great britain)\))?) espeak-ng$/i, 2],
  [/compact|компактн/i, 1],
];

const voiceBaseName = (name: string): string => name.trim().toLowerCase().split(/\s/, 1)[0] ?? '';
export const isReadVoiceAllowed = (name: string): boolean => READ_VOICE_ALLOW.has(voiceBaseName(name));
const voiceQualityRank = (name: string): number => QUALITY.find(([mark]) => mark.test(name))?.[1] ?? 0;

function voiceGender(name: string): 'Female' | 'Male' | undefined {
  const base = voiceBaseName(name);
  return VOICE_FEMALE.has(base) ? 'Female' : VOICE_MALE.has(base) ? 'Male' : undefined;
}

const speaks = (voice: SystemVoice, lang: string): boolean => voice.lang.toLowerCase().startsWith(lang);

/** The best allowed voice of a language, else any that speaks it. */
export function bestVoice<Voice extends SystemVoice>(
  voices: readonly Voice[],
  lang: string,
): Voice | undefined {
  const own = voices.filter((voice) => speaks(voice, lang));
  const [best] = own
    .filter(({ name }) => isReadVoiceAllowed(name) && voiceQualityRank(name) > 0)
    .sort((a, b) => voiceQualityRank(b.name) - voiceQualityRank(a.name));
  return best ?? own.find(({ name }) => /milena|милена/i.test(name)) ?? own[0];
}

/** What the settings offer: each allowed voice once, in its best version, at the place of its first. */
export function curateReadVoices<Voice extends SystemVoice>(voices: readonly Voice[]) {
  const lists: Record<`${'ru' | 'en'}${'Female' | 'Male'}`, Voice[]> = {
    ruFemale: [],
    ruMale: [],
    enFemale: [],
    enMale: [],
  };
  for (const voice of voices) {
    const lang = (['ru', 'en'] as const).find((code) => speaks(voice, code));
    const gender = voiceGender(voice.name);
    if (!lang || !gender || !isReadVoiceAllowed(voice.name)) continue;
    const list = lists[`${lang}${gender}`];
    const known = list.find(({ name }) => voiceBaseName(name) === voiceBaseName(voice.name));
    if (!known) list.push(voice);
    else if (voiceQualityRank(voice.name) > voiceQualityRank(known.name)) list[list.indexOf(known)] = voice;
  }
  return lists;
}
