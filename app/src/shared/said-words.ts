// What people say in place of the buttons' names, one phrase after the other or alone. Who reads VARNOLT in one language
// may speak another.
const PHRASES = {
  accept: [
    'принять, принимаю, принимаю работу, принято, да, да на всё, пожалуй, ага, угу, ок, окей, ok, ладно, согласен, согласна, подтверждаю, утверждаю, одобряю, разрешаю, верно, правильно, точно, именно, конечно, разумеется, естественно, безусловно, само собой, принимается, поддерживаю, я за, добро, с богом, славно, ладненько, хорошо, хороший, отлично, отличный, замечательно, прекрасно, чудесно, идеально, здорово, нормально, норм, супер, класс, классно, круто, огонь, шикарно, зачёт, без проблем, красиво, красота, какая красота, красота какая, доволен, довольна, нравится, понравилось, годится, пойдёт, подходит, устраивает, всё так, то что нужно, то что надо, как надо, как я хотел, как я хотела, так я и хотел, так я и хотела, не возражаю, не против, хорошая идея, отличная идея',
    "accept, i accept, yes, yes to all, yes to all of them, yes all of them, yeah, yep, yup, alright, agreed, i agree, that's right, all right, good, very good, great, fine, ok, okay, perfect, excellent, exactly, absolutely, definitely, exactly right, absolutely right, that's exactly right, correct, that's correct, that works, works for me, i like it, sure, sure thing, of course, good to me, fine to me, fine by me, lgtm, approved, i approve, cool, nice, all good, i'm happy with that, happy with that, that's what i want, love it, i love it, i like that, that would be great, very well, sure why not, ok why not, yeah why not, no problem, by all means, looks right, i want that, yes i do, fine with me, i'm fine with that, i'm ok with that, i'm okay with that",
    'ընդունել, ընդունում եմ, այո, հա, եղավ, համաձայն եմ, ճիշտ է, ամեն ինչ ճիշտ է, լավ, լավ է, շատ լավ, հիանալի է, իհարկե, ok, լավ պլան է',
  ],
  // Only where a yes lets the agent go on: "Do it", said to an agent that can't, accepts nothing.
  goOn: [
    'давай, делай, сделай, сделаем, делать, сделать, выполняй, начни, начинай, начать, начинать, приступай, приступать, действуй, продолжай, идём дальше, попробуй, попробуем, валяй, создай, создавай, создать, создавать, пиши, запиши, записывай, записать, сохрани, сохраняй, сохранить, можно, можешь, можете, поехали, погнали, вперёд, go, да хочу, да надо, да нужно, пусть так, пусть будет так, работай',
    "go on, carry on, go ahead, do it, do it all, do all of it, do that, continue, proceed, start, create it, write it, save it, create the file, save the file, go for it, let's go, let's do it, let's do that, go, please do, go right ahead, ship it, let's do this, make it so, begin, you can start, you can begin, you may start, you may begin",
    'շարունակիր, շարունակեք, առաջ, սկսիր, սկսեք, արա, արեք, ստեղծիր, ստեղծեք, գրիր, գրեք, պահպանիր, պահպանեք, go, անենք, արի անենք',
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
    'пожалуйста, claude, клод, codex, милый, милая, дорогой, дорогая, голубчик, так, так и, вот, вот и, тогда, теперь, дальше, я, я же сказал, я же сказала, говорю, говорю же, всё, очень, мне, меня, тебе, вам, получилось, поняли, понял, поняла, это, его, их, план, этот план, с планом, с этим планом, файл, этот файл, этот документ, эту страницу, эту папку, эту команду, понятно, ясно, звучит, будь добр, будь добра, будьте добры',
    "please, claude, codex, i said, then, just, now, very, really, so much, that, that's, this file, with that",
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
  allow: [
    'разрешить, разрешаю, разрешай, разрешено',
    'allow, i allow, allow it, i allow it, allow all, allow them all',
    'թույլատրել, թույլատրում եմ',
  ],
  // Right after a yes to another step.
  also: [
    'тоже, и это, и этот, и этот файл, и эту, этот тоже, эту тоже, и его, его тоже',
    'this too, that too, this one too, that one too, and this, and that, and this one, and that one, and this too, and that too, and this one too, and that one too, this one as well, that one as well',
    'սա էլ, դա էլ, սա նույնպես, դա նույնպես, և սա, և դա, և սա էլ, և դա էլ',
  ],
  // The link on a card that allows its whole class of actions.
  allowSuch: [
    'разрешать такие действия, разрешить такие действия, разрешаю такие действия, разрешаю все такие действия',
    'allow such actions, i allow such actions, allow all such actions',
    'թույլատրել նման գործողությունները, թույլատրում եմ նման գործողությունները',
  ],
  // To a command's card, and to a change's, these say as much.
  run: [
    'выполнить, выполняй, выполни, запустить, запускай, запусти',
    'run it, execute it',
    'կատարիր, կատարեք, գործարկիր, գործարկեք',
  ],
  change: ['изменить, меняй, правь', 'apply it, make the change', 'փոխիր, փոխեք'],
  // To an order's card, whose price is shown.
  order: [
    'закажи, заказывай, заказать, сделай этот заказ, сделать этот заказ, сделай заказ, делай заказ',
    'order it, place it, place the order, place this order',
    'պատվիրիր, պատվիրեք, կատարիր պատվերը, կատարիր այս պատվերը',
  ],
  deny: [
    'не разрешаю, не разрешай, нельзя, не надо, не нужно, отмена, отмени, не выполняй, не создавай, не сохраняй, не меняй, не заказывай',
    "deny, i deny, deny it, don't, don't order it, cancel, cancel it",
    'չեմ թույլատրում, պետք չէ',
  ],
} as const;

type Meaning = keyof typeof PHRASES;

export const wordsFor = (...meanings: readonly Meaning[]): string =>
  meanings.flatMap((meaning) => PHRASES[meaning]).join(', ');
