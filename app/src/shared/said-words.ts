// What people say in place of the buttons' names, one phrase after the other or alone. Who reads VARNOLT in one language
// may speak another.
const PHRASES = {
  accept: [
    'принять, принимаю, принимаю работу, принято, да, пожалуй, ага, угу, ок, окей, ok, ладно, согласен, согласна, подтверждаю, утверждаю, одобряю, разрешаю, верно, правильно, точно, именно, конечно, разумеется, естественно, безусловно, само собой, принимается, поддерживаю, я за, добро, с богом, славно, ладненько, хорошо, хороший, отлично, отличный, замечательно, прекрасно, чудесно, идеально, здорово, нормально, норм, супер, класс, классно, круто, огонь, шикарно, зачёт, без проблем, красиво, красота, какая красота, красота какая, доволен, довольна, нравится, понравилось, годится, пойдёт, подходит, устраивает, всё так, то что нужно, то что надо, как надо, как я хотел, как я хотела, так я и хотел, так я и хотела, не возражаю, не против, хорошая идея, отличная идея',
    "accept, i accept, yes, yeah, yep, yup, alright, agreed, i agree, that's right, all right, good, very good, great, fine, ok, okay, perfect, excellent, exactly, absolutely, definitely, exactly right, absolutely right, that's exactly right, correct, that's correct, that works, works for me, i like it, sure, sure thing, of course, good to me, fine to me, fine by me, lgtm, approved, i approve, cool, nice, all good, i'm happy with that, happy with that, that's what i want, love it, i love it, i like that, that would be great, very well, sure why not, ok why not, yeah why not, no problem, by all means, looks right, i want that, yes i do, fine with me, i'm fine with that, i'm ok with that, i'm okay with that",
    'ընդունել, ընդունում եմ, այո, հա, համաձայն եմ, ճիշտ է, ամեն ինչ ճիշտ է, լավ, լավ է, շատ լավ, հիանալի է, իհարկե, ok, լավ պլան է',
  ],
  // Only where a yes lets the agent go on: "Do it", said to an agent that can't, accepts nothing.
  goOn: [
    'давай, делай, сделай, сделаем, делать, сделать, выполняй, начни, начинай, начать, начинать, приступай, приступать, действуй, продолжай, идём дальше, попробуй, попробуем, валяй, создай, создавай, создать, создавать, пиши, запиши, записывай, записать, сохрани, сохраняй, сохранить, можно, можешь, можете, поехали, погнали, вперёд, go, да хочу, да надо, да нужно, пусть так, пусть будет так, работай',
    "go on, carry on, go ahead, do it, do that, continue, proceed, start, create it, write it, save it, create the file, save the file, go for it, let's go, let's do it, let's do that, go, please do, go right ahead, ship it, let's do this, make it so, begin, you can start, you can begin, you may start, you may begin",
    'շարունակիր, շարունակեք, սկսիր, սկսեք, արա, արեք, ստեղծիր, ստեղծեք, գրիր, գրեք, պահպանիր, պահպանեք, go, անենք, արի անենք',
  ],
  // The clear yes, behind which any order repeats what was proposed. "Ok, delete it" may be the next wish.
  yes: [
    'да, ага, угу, конечно, принимаю, согласен, согласна',
    'yes, yeah, yep, yup, sure, agreed, accept',
    'այո, հա, իհարկե',
  ],
  // Where a yes takes back what was done: "Looks good" would mean the opposite.
  undo: [
    'принять, принимаю, да, ага, откатить, откати, откатывай, верни',
    'accept, i accept, yes, yeah, yep, revert, revert it, revert them, undo, undo it, restore, restore it',
    'ընդունել, ընդունում եմ, այո, հետ բեր, հետ բերեք',
  ],
  // These go along with an answer, and alone are none. Only a result is accepted by thanks.
  please: [
    'пожалуйста, claude, клод, codex, милый, милая, дорогой, дорогая, голубчик, так, так и, вот, вот и, тогда, теперь, дальше, я, я же сказал, я же сказала, всё, очень, мне, меня, тебе, вам, получилось, поняли, понял, поняла, это, его, их, план, этот план, с планом, с этим планом, файл, этот файл, этот документ, эту страницу, эту папку, эту команду, понятно, ясно, звучит, будь добр, будь добра, будьте добры',
    "please, claude, codex, then, just, now, very, really, so much, that, that's, this file, with that",
    'խնդրում եմ, այդպես, այդպես էլ, ուրեմն, այս ֆայլը',
  ],
  thanks: [
    'спасибо, большое спасибо, огромное спасибо, спасибо большое, спасибо огромное, спасибо тебе большое, спасибо вам большое, спасибо вам огромное, благодарю',
    'thanks, thanks a lot, many thanks, thank you, thank you very much',
    'շնորհակալություն, շատ շնորհակալություն, շնորհակալ եմ',
  ],
  // Like thanks, but "Да, всё работает" takes nothing back.
  praise: [
    'молодец, молодцы, умница, красава, красавчик, отличная работа, хорошая работа, работает, в порядке, на месте',
    'well done, good job',
    'ապրես, ապրեք',
  ],
  reject: [
    'отклонить, отклоняю, нет, не принимаю, не согласен, не согласна',
    "reject, i reject, no, i don't accept, i don't agree",
    'մերժել, մերժում եմ, ոչ, չեմ ընդունում, համաձայն չեմ',
  ],
  allow: ['разрешить, разрешаю', 'allow, i allow, allow it, i allow it', 'թույլատրել, թույլատրում եմ'],
  // To a command's card, and to a change's, these say as much.
  run: [
    'выполнить, выполняй, выполни, запустить, запускай, запусти',
    'run it, execute it',
    'կատարիր, կատարեք, գործարկիր, գործարկեք',
  ],
  change: ['изменить, меняй, правь', 'apply it, make the change', 'փոխիր, փոխեք'],
  deny: [
    'не разрешаю, нельзя, не надо, не нужно, отмена, отмени, не выполняй, не создавай, не сохраняй, не меняй',
    "deny, i deny, deny it, don't, cancel, cancel it",
    'չեմ թույլատրում, պետք չէ',
  ],
} as const;

type Meaning = keyof typeof PHRASES;

export const wordsFor = (...meanings: readonly Meaning[]): string =>
  meanings.flatMap((meaning) => PHRASES[meaning]).join(', ');

// The verbs of orders with which people repeat a plan: "Да, переносите", "Yes, move them".
const STEMS =
  `н[ео]с ме(?:ст|щ) дви[нг] мен имен прав обнов редакт удал уб[еи]р сотр стир о?чист ре[жз] добав став полн пи[шс]
  созда о?публик клад лож(?!ь) озвуч читай\\s+вслух вед(?!ь) вес(?=ти) вод печат копир един кле соб[еи]р наб[еи]р дел
  сокра[тщ] сортир групп рис крас генерир кач гру[зж] стан[ао]в запус[кт] сочин готов оформ стро
  move change replace rename fix update edit delete remove clean tidy cut trim add insert write create publish post deploy
  voice read\\s+it\\s+(?:aloud|out(?:\\s+loud)?) translate convert print copy merge combine join split divide shorten sort
  group draw paint generate download upload install send run launch build prepare
  տեղափոխ փոխ վերանվան ուղղ թարմաց ջնջ հան մաքր ավելաց լրաց գր ստեղծ հրապարակ հնչեց բարձրաձայն\\s+կարդա թարգման տպ
  պատճեն միավոր բաժան կտր կրճատ դասավոր նկար գեներաց ներբեռն վերբեռն տեղադր ուղարկ գործարկ պատրաստ կառուց`.split(
    /\s+/,
  );

/** "Отмени", "Отложи", "Переставай" and "Переделай" take the plan back, "Выполняй план" doesn't change it. */
const BEFORE =
  '(?!выполн|отмен|отлож|отклад|отстав|перестава|передел)(вы?|до|за|из|ис|на|объ?|от|пере|по|под|при|про|раз|рас|со?|у)?';
// "Пиши" and "готовь" let the agent go on, "перепиши" and "приготовь" are a wish.
const GOING_ON = '(?:[а-я]{0,5}[ая])?й|(?<=нос|вод|(?<![а-я])пиш)и|(?<=(?<![а-я])(?:прав|готов|став))ь';
const ONCE = '[а-я]{0,3}уй|[иь]|ր?(?:իր|ու|եք)|(?<=вслух|կարդա)(?:ցեք)?';
const ENGLISH = '(?<=[a-z])(?:\\s+(?:it|that|these|those|them(?:\\s+all)?|the\\s+files?))?(?:\\s+up)?';
const ENDS = `(?:${GOING_ON}|${ONCE}|${ENGLISH})`;
const WHERE = '(?:\\s+(?:везде|(?:эти\\s+)?файлы|everywhere|ամենուր))?';

/** Orders as patterns, which take a verb in all its forms. */
export const ANY_ORDER = `${BEFORE}(?:${STEMS.join('|')})${ENDS}${WHERE}`;

/** "Хорошо, выкладывай" and "Можешь выкладывать" let the agent go on, while "Хорошо, выложи" may be the next wish. */
export const ORDER_TO_GO_ON = [
  `${BEFORE}(?:${STEMS.join('|')})(?:${GOING_ON})${WHERE}`,
  `(?:мож(?:но|ешь|ете)|давай)\\s+(?!по)${BEFORE}(?:${STEMS.join('|')})[а-я]{0,5}[ая]ть${WHERE}`,
].join('|');

export const ALLOWED_ORDER = new RegExp(
  `(?<=разрешаю )(?:выполнить|сохранить|${BEFORE}(?:${STEMS.join('|')})[а-я]{0,5}т[ьи])(?![а-я])`,
);

/** The orders that repeat what a plan is about: "Переносите" agrees to "Перенести отчёты", to another plan it is a wish. */
export const ordersIn = (plan: string): string[] =>
  STEMS.flatMap((stem) => {
    const named = `(?<!\\p{L})${BEFORE}${stem}(?:[а-я]{0,6}(?:т[ьи]|ни[ея])|к?[аиу]?|[ա-ֆ]*)(?!\\p{L})`;
    const found = new RegExp(named, 'iu').exec(plan);
    return found ? [`${found[1]?.toLowerCase() ?? ''}${stem}${ENDS}${WHERE}`] : [];
  });
