/*
 * Holds the wording of a help guide to video editing, in Russian, English and Armenian. One
 * constant maps dotted keys to records with ru, en and hy; nothing here picks a language or does
 * any editing, so a reader of the table chooses a key first and a language second. The opener,
 * title and lead come first, then the section headings, then the single explanations, which run in
 * the same order as those headings. The import is type-only and is erased when compiled, so
 * loading the module does no more than build this one object.
 */
import type { Strings } from './entry.ts';

/**
 * Explanations follow the pattern "name — what it does", with a spaced em dash in all three
 * languages; keep it, so that the name stays recognisable. Their keys carry no section, so only
 * their order here hints at the grouping: 'mvideo.g.blade' stands with the cutting tools, though
 * nothing in it says so. Take care with near-twins: 'mvideo.g.out' marks the end of a piece, while
 * 'mvideo.g.sec.out' heads the finished film. Facts such as a hundred undo steps, lanes V2–V4 or
 * Shift for one second are plain text, so a change in behaviour means editing three strings by
 * hand.
 */
export const videoGuideStrings: Strings = {
  'mvideo.g.open': { ru: 'Как монтировать', en: 'How to edit', hy: 'Ինչպես մոնտաժել' },
  'mvideo.g.title': { ru: 'Как монтировать', en: 'How to edit', hy: 'Ինչպես մոնտաժել' },
  'mvideo.g.lead': {
    ru: 'Фильм лежит на шкале внизу и идёт слева направо. Вертикальная линия времени отмечает кадр, который вы видите. Ваши файлы при монтаже не меняются, а любой шаг можно отменить.',
    en: 'The film lies on the timeline below and runs from left to right. The upright line, the playhead, marks the frame that you see. Editing never changes your files, and every step can be undone.',
    hy: 'Ֆիլմը ներքևի սանդղակի վրա է և ընթանում է ձախից աջ։ Ժամանակի ուղղահայաց գիծը նշում է այն կադրը, որը տեսնում եք։ Մոնտաժը չի փոխում ձեր ֆայլերը, և ամեն քայլ կարելի է հետարկել։',
  },
  'mvideo.g.sec.start': { ru: 'Откуда взять материал', en: 'Getting material', hy: 'Որտեղից վերցնել նյութը' },
  'mvideo.g.sec.line': { ru: 'Просмотр и шкала', en: 'Watching and moving about', hy: 'Դիտում և սանդղակ' },
  'mvideo.g.sec.cut': { ru: 'Резка', en: 'Cutting', hy: 'Կտրում' },
  'mvideo.g.sec.source': {
    ru: 'Кусок из длинного видео',
    en: 'A piece of a long video',
    hy: 'Կտոր երկար տեսանյութից',
  },
  'mvideo.g.sec.sound': { ru: 'Звук', en: 'Sound', hy: 'Ձայն' },
  'mvideo.g.sec.look': { ru: 'Титры и оформление', en: 'Captions and look', hy: 'Տիտրեր և ձևավորում' },
  'mvideo.g.sec.out': { ru: 'Готовый фильм', en: 'The finished film', hy: 'Պատրաստի ֆիլմը' },
  'mvideo.g.media': {
    ru: 'Медиа — все видео, фото и звуки проекта. Перетащите файл на шкалу, и он войдёт в фильм.',
    en: 'Media — all videos, photos and sounds of the project. Drag one onto the timeline to make it part of the film.',
    hy: 'Մեդիա — նախագծի բոլոր տեսանյութերը, լուսանկարներն ու ձայները։ Քաշեք ֆայլը սանդղակի վրա, և այն կմտնի ֆիլմ։',
  },
  'mvideo.g.add': {
    ru: 'Своё видео — копирует видео и фото с компьютера в «Медиа».',
    en: 'Own video — copies videos and photos from this computer into Media.',
    hy: 'Իմ տեսանյութը — համակարգչից տեսանյութերն ու լուսանկարները պատճենում է «Մեդիա»։',
  },
  'mvideo.g.rec': {
    ru: 'Запись — пишет голос, камеру, экран или экран с камерой и ставит запись в фильм.',
    en: 'Record — records your voice, the camera, the screen or the screen with the camera, and puts it into the film.',
    hy: 'Գրանցում — գրանցում է խոսքը, տեսախցիկը, էկրանը կամ էկրանը տեսախցիկի հետ և դնում ֆիլմի մեջ։',
  },
  'mvideo.g.create': {
    ru: 'Создать — ИИ снимает клип по описанию или по фото. Цена стоит на кнопке.',
    en: 'Create — AI makes a clip from a description or a photo. The price stands on the button.',
    hy: 'Ստեղծել — ԱԲ-ն հոլովակ է ստեղծում նկարագրությամբ կամ լուսանկարով։ Գինը գրված է կոճակի վրա։',
  },
  'mvideo.g.track': {
    ru: 'Дорожка — добавляет на шкалу своё видео, слой поверх картинки, голос или музыку.',
    en: 'Track — adds an own video, a layer above the picture, a voice or music to the timeline.',
    hy: 'Ուղի — սանդղակին ավելացնում է ձեր տեսանյութը, վերին շերտ, խոսք կամ երաժշտություն։',
  },
  'mvideo.g.select': {
    ru: 'Выбор — нажмите на клип, чтобы выбрать его. За середину он двигается, за край укорачивается. Нажатие с Ctrl, на Mac с ⌘, выбирает ещё один.',
    en: 'Select — press a clip to choose it. Drag its middle to move it, or its edge to shorten it. A press with Ctrl, on a Mac with ⌘, chooses one more.',
    hy: 'Ընտրություն — սեղմեք հոլովակին՝ այն ընտրելու համար։ Մեջտեղից քաշելիս այն տեղաշարժվում է, եզրից՝ կարճանում։ Ctrl-ով, Mac-ում՝ ⌘-ով սեղմելիս ընտրվում է ևս մեկը։',
  },
  'mvideo.g.play': {
    ru: 'Просмотр — проигрывает фильм со звуком от линии времени. Второе нажатие останавливает.',
    en: 'Play — plays the film with sound from the playhead. A second press pauses.',
    hy: 'Դիտում — նվագարկում է ֆիլմը ձայնով՝ ժամանակի գծից։ Երկրորդ սեղմումը կանգնեցնում է։',
  },
  'mvideo.g.shuttle': {
    ru: 'Перемотка — J назад, K стоп, L вперёд. С каждым нажатием быстрее.',
    en: 'Shuttle — J runs backwards, K stops, L runs forwards. Each press makes it faster.',
    hy: 'Արագ դիտում — J՝ հետ, K՝ կանգ, L՝ առաջ։ Ամեն սեղմումով ավելի արագ։',
  },
  'mvideo.g.step': {
    ru: 'По кадрам — на один кадр назад или вперёд, с Shift на секунду.',
    en: 'Frame by frame — one frame back or forward; with Shift, one second.',
    hy: 'Կադր առ կադր — մեկ կադր հետ կամ առաջ, Shift-ով՝ մեկ վայրկյան։',
  },
  'mvideo.g.jump': {
    ru: 'По стыкам — к предыдущему или следующему маркеру или стыку клипов.',
    en: 'Jump — to the previous or next marker, or joint between clips.',
    hy: 'Ցատկ — դեպի նախորդ կամ հաջորդ նշիչը կամ հոլովակների կցվանքը։',
  },
  'mvideo.g.fit': {
    ru: 'Вместить — показывает весь фильм по ширине шкалы.',
    en: 'Fit — shows the whole film in the width of the timeline.',
    hy: 'Տեղավորել — ամբողջ ֆիլմը ցույց է տալիս սանդղակի լայնքով։',
  },
  'mvideo.g.laneH': {
    ru: 'Высота дорожки — потяните нижний край у её названия, чтобы крупнее видеть кадры и звук.',
    en: 'Lane height — drag the lower edge by a lane’s name to see its frames and sound larger.',
    hy: 'Շերտի բարձրություն — քաշեք անվան մոտի ստորին եզրը՝ կադրերն ու ձայնն ավելի խոշոր տեսնելու համար։',
  },
  'mvideo.g.zoom': {
    ru: 'Масштаб шкалы — растягивает её для точной работы или сжимает для обзора. Фильм не меняется.',
    en: 'Timeline scale — stretches it for fine work or squeezes it for an overview. The film stays the same.',
    hy: 'Սանդղակի մասշտաբ — ձգում է այն ճշգրիտ աշխատանքի համար կամ սեղմում՝ ամբողջը տեսնելու համար։ Ֆիլմը չի փոխվում։',
  },
  'mvideo.g.flag': {
    ru: 'Маркер — флажок на линии времени, чтобы вернуться к этому месту. В фильме его не видно.',
    en: 'Marker — a flag at the playhead, to find this place again. It isn’t seen in the film.',
    hy: 'Նշիչ — դրոշակ ժամանակի գծի վրա՝ այս տեղը վերադառնալու համար։ Ֆիլմում այն չի երևում։',
  },
  'mvideo.g.blade': {
    ru: 'Лезвие — режет клип надвое там, где вы нажмёте, один раз; после разреза снова включён «Выбор».',
    en: 'Blade — cuts a clip in two where you press, once; then Select is on again.',
    hy: 'Շեղբ — հոլովակը երկու մասի է կտրում այնտեղ, որտեղ սեղմում եք, մեկ անգամ, որից հետո նորից միանում է «Ընտրություն»-ը։',
  },
  'mvideo.g.split': {
    ru: 'Разрезать — делит клип по линии времени. Части можно двигать и убирать по отдельности.',
    en: 'Split — cuts the clip at the playhead. The halves can be moved and removed by themselves.',
    hy: 'Կտրել — հոլովակը բաժանում է ժամանակի գծով։ Մասերը կարելի է առանձին տեղաշարժել և հեռացնել։',
  },
  'mvideo.g.range': {
    ru: 'Отрезок — отмечает часть фильма двумя красными линиями: её можно вырезать, собрать отдельно или обсудить с агентом.',
    en: 'Range — marks a part of the film with two red lines, to cut it out, build it alone or ask the agent about it.',
    hy: 'Հատված — ֆիլմի մի մասը նշում է երկու կարմիր գծով՝ այն կտրելու, առանձին հավաքելու կամ գործակալի հետ քննարկելու համար։',
  },
  'mvideo.g.trashRed': {
    ru: 'Вырезать отрезок — убирает всё между красными линиями и закрывает пустоту.',
    en: 'Cut the range out — removes all between the red lines, and closes the gap.',
    hy: 'Կտրել հատվածը — հեռացնում է կարմիր գծերի միջև եղածը և փակում դատարկությունը։',
  },
  'mvideo.g.trash': {
    ru: 'Убрать — снимает выбранное со шкалы. Файл остаётся в «Медиа».',
    en: 'Remove — takes what is selected off the timeline. Its file stays in Media.',
    hy: 'Հեռացնել — ընտրվածը հանում է սանդղակից։ Ֆայլը մնում է «Մեդիա»-ում։',
  },
  'mvideo.g.removeAndClose': {
    ru: 'Убрать и сомкнуть — то же, но следующие клипы придвигаются. Иначе на этом месте чёрный кадр, пока вы не нажмёте там «Сомкнуть».',
    en: 'Remove and close the gap — the same, and the clips behind it move up. Otherwise the film is black there, until you press “Close the gap” in it.',
    hy: 'Հեռացնել և փակել բացը — նույնը, բայց հաջորդ հոլովակները մոտենում են։ Այլապես այդ տեղում սև կադր է, մինչև այնտեղ սեղմեք «Փակել բացը»։',
  },
  'mvideo.g.insert': {
    ru: 'Вставить — ставит видео, отмеченный кусок или фото на красной линии. Всё правее сдвигается.',
    en: 'Insert — puts a video, a marked piece or a photo in at the red line. All behind it moves on.',
    hy: 'Տեղադրել — տեսանյութը, նշված կտորը կամ լուսանկարը դնում է կարմիր գծի վրա։ Աջում եղածը տեղաշարժվում է։',
  },
  'mvideo.g.replace': {
    ru: 'Заменить — ставит видео, отмеченный кусок или фото вместо отрезка между красными линиями.',
    en: 'Replace — puts a video, a marked piece or a photo in place of the range between the red lines.',
    hy: 'Փոխարինել — կարմիր գծերի միջև եղած հատվածի փոխարեն դնում է տեսանյութ, նշված կտոր կամ լուսանկար։',
  },
  'mvideo.g.pauses': {
    ru: 'Вырезать паузы — находит в клипе тишину и убирает её, чтобы речь шла без остановок. Кнопка в «Свойствах».',
    en: 'Cut out pauses — finds the silences in a clip and removes them, so that the speech runs on. The button is in Properties.',
    hy: 'Կտրել դադարները — հոլովակում գտնում և հեռացնում է լռությունը, որ խոսքն անընդհատ լինի։ Կոճակը «Հատկություններ»-ում է։',
  },
  'mvideo.g.trimL': {
    ru: 'Обрезать начало — убирает у выбранного клипа всё до линии времени.',
    en: 'Trim the start — drops all of the selected clip before the playhead.',
    hy: 'Կտրել սկիզբը — ընտրված հոլովակից հեռացնում է ժամանակի գծից առաջ եղածը։',
  },
  'mvideo.g.trimR': {
    ru: 'Обрезать конец — убирает у выбранного клипа всё после линии времени.',
    en: 'Trim the end — drops all of the selected clip after the playhead.',
    hy: 'Կտրել վերջը — ընտրված հոլովակից հեռացնում է ժամանակի գծից հետո եղածը։',
  },
  'mvideo.g.trim': {
    ru: 'Подрезка — тяните край, и следующие клипы пойдут за ним. Тяните середину, и клип покажет другую часть своего видео.',
    en: 'Trim tool — drag an edge, and the later clips follow it. Drag the middle, and the clip shows another part of its video.',
    hy: 'Եզրահատում — քաշեք եզրը, և հաջորդ հոլովակները կհետևեն նրան։ Քաշեք մեջտեղը, և հոլովակը ցույց կտա իր տեսանյութի այլ մասը։',
  },
  'mvideo.g.twoUp': {
    ru: 'Два кадра — пока вы тянете край, видны оба кадра стыка: последний до него и первый после.',
    en: 'Two frames — while you drag an edge, you see both frames of the joint: the last before it and the first after.',
    hy: 'Երկու կադր — եզրը քաշելիս երևում են կցվանքի երկու կադրերը՝ նախորդի վերջինը և հաջորդի առաջինը։',
  },
  'mvideo.g.fwd': {
    ru: 'Всё правее — выбирает всё от места нажатия до конца, чтобы сдвинуть разом.',
    en: 'All to the right — selects everything from your press to the end, to move it as one.',
    hy: 'Ամբողջ աջը — ընտրում է սեղմելու տեղից մինչև վերջ ամեն ինչ՝ միասին տեղաշարժելու համար։',
  },
  'mvideo.g.group': {
    ru: 'Группа — связывает выбранные клипы: дальше они выбираются и двигаются вместе.',
    en: 'Group — ties the selected clips together: from then on they are chosen and moved as one.',
    hy: 'Խումբ — կապում է ընտրված հոլովակները․ այնուհետև դրանք ընտրվում և շարժվում են միասին։',
  },
  'mvideo.g.undo': {
    ru: 'Отменить — забирает назад последнюю правку, и так до ста шагов.',
    en: 'Undo — takes back the last edit, for up to a hundred steps.',
    hy: 'Հետարկել — հետ է վերցնում վերջին փոփոխությունը՝ մինչև հարյուր քայլ։',
  },
  'mvideo.g.redo': {
    ru: 'Вернуть — снова делает то, что вы отменили.',
    en: 'Redo — does again what you have undone.',
    hy: 'Վերարկել — նորից կատարում է այն, ինչ հետարկել եք։',
  },
  'mvideo.g.in': {
    ru: 'Начало куска — откройте видео нажатием в «Медиа» и отметьте кадр, с которого оно нужно.',
    en: 'Start of the piece — open a video by pressing it in Media, and mark the first frame that you want.',
    hy: 'Կտորի սկիզբը — բացեք տեսանյութը «Մեդիա»-ում սեղմելով և նշեք առաջին անհրաժեշտ կադրը։',
  },
  'mvideo.g.out': {
    ru: 'Конец куска — отмечает кадр, на котором нужная часть кончается.',
    en: 'End of the piece — marks the frame at which the part that you want ends.',
    hy: 'Կտորի վերջը — նշում է այն կադրը, որով ավարտվում է անհրաժեշտ մասը։',
  },
  'mvideo.g.put': {
    ru: 'В конец фильма — добавляет отмеченный кусок после последнего клипа.',
    en: 'At the film’s end — adds the marked piece after the last clip.',
    hy: 'Ֆիլմի վերջում — նշված կտորն ավելացնում է վերջին հոլովակից հետո։',
  },
  'mvideo.g.putLine': {
    ru: 'На линию времени — вставляет кусок туда, где она стоит, и раздвигает фильм.',
    en: 'At the playhead — puts the piece in where the playhead stands, and moves the rest on.',
    hy: 'Ժամանակի գծին — կտորը տեղադրում է գծի տեղում և տեղաշարժում մնացածը։',
  },
  'mvideo.g.back': {
    ru: 'К фильму — закрывает отдельное видео и снова показывает монтаж.',
    en: 'Back to the film — closes the single video and shows your film again.',
    hy: 'Դեպի ֆիլմը — փակում է առանձին տեսանյութը և նորից ցույց տալիս մոնտաժը։',
  },
  'mvideo.g.voice': {
    ru: 'Голос и музыка — у каждого своя дорожка: речь на A1, музыка на A2. Они звучат вместе со звуком клипов.',
    en: 'Voice and music — each has its lane: speech on A1, music on A2. They play along with the clips’ own sound.',
    hy: 'Խոսք և երաժշտություն — ամեն մեկն ունի իր շերտը․ խոսքը՝ A1, երաժշտությունը՝ A2։ Դրանք հնչում են հոլովակների ձայնի հետ։',
  },
  'mvideo.g.mic': {
    ru: 'Закадровый голос — записывает вас с микрофона и ставит запись на дорожку голоса от линии времени.',
    en: 'Voice-over — records you from the microphone, and lays it on the voice lane from the playhead on.',
    hy: 'Կադրից դուրս խոսք — ձայնագրում է ձեզ խոսափողով և դնում խոսքի շերտին՝ ժամանակի գծից։',
  },
  'mvideo.g.mute': {
    ru: 'Без звука — выключает звук всей дорожки, и в готовом фильме тоже.',
    en: 'Mute — silences a whole lane, in the finished film too.',
    hy: 'Առանց ձայնի — անջատում է ամբողջ շերտի ձայնը, նաև պատրաստի ֆիլմում։',
  },
  'mvideo.g.duck': {
    ru: 'Музыка под голосом — сама становится тише, пока звучит дорожка голоса. Если говорят в самом клипе, разрежьте там музыку и убавьте громкость этого куска.',
    en: 'Music under the voice — turns down by itself while the Voice lane sounds. Where someone speaks in a clip, cut the music there and lower that piece.',
    hy: 'Երաժշտությունը խոսքի տակ — ինքն իրեն ցածրանում է, երբ հնչում է խոսքի շերտը։ Եթե խոսում են հենց հոլովակում, կտրեք երաժշտությունն այդ տեղում և իջեցրեք այդ կտորի ձայնը։',
  },
  'mvideo.g.fade': {
    ru: 'Нарастание и затухание — потяните точку у края звука внутрь, и он начнётся или стихнет плавно.',
    en: 'Fade in and out — drag the dot at a sound’s end inwards, and it starts or dies away gently.',
    hy: 'Աճ և մարում — ձայնի եզրի կետը քաշեք ներս, և այն սահուն կսկսվի կամ կմարի։',
  },
  'mvideo.g.volLine': {
    ru: 'Линия громкости — потяните её на звуке вверх, чтобы стало громче, или вниз, чтобы тише.',
    en: 'Volume line — drag it up on a sound to make that louder, or down to make it quieter.',
    hy: 'Ձայնի ուժգնության գիծ — քաշեք վեր՝ բարձրացնելու, կամ վար՝ ցածրացնելու համար։',
  },
  'mvideo.g.clean': {
    ru: 'Очистить звук — приглушает гул и шипение за голосом. Кнопка в «Свойствах».',
    en: 'Clean the sound — lowers the hum and hiss behind a voice. The button is in Properties.',
    hy: 'Մաքրել ձայնը — մեղմում է խոսքի հետևի գվվոցն ու խշշոցը։ Կոճակը «Հատկություններ»-ում է։',
  },
  'mvideo.g.loud': {
    ru: 'Громкость как в сети — готовый фильм звучит не тише и не громче других видео. Включается на вкладке «Проект».',
    en: 'As loud as on the web — the finished film is neither quieter nor louder than other videos. Switch it on in the Project tab.',
    hy: 'Ձայնը՝ ինչպես համացանցում — պատրաստի ֆիլմը հնչում է մյուս տեսանյութերի չափ բարձր։ Միացվում է «Նախագիծ» ներդիրում։',
  },
  'mvideo.g.unlink': {
    ru: 'Отвязать звук — переносит звук клипа на свою дорожку, чтобы двигать и резать его отдельно. Второе нажатие возвращает.',
    en: 'Unlink the sound — moves a clip’s sound to a lane of its own, to be moved and cut by itself. A second press links it again.',
    hy: 'Առանձնացնել ձայնը — հոլովակի ձայնը տանում է առանձին շերտ՝ առանձին շարժելու և կտրելու համար։ Երկրորդ սեղմումը վերադարձնում է։',
  },
  'mvideo.g.text': {
    ru: 'Текст — надписи поверх картинки. Готовый титр можно двигать прямо в кадре.',
    en: 'Text — words over the picture. A caption can be dragged right on the frame.',
    hy: 'Տեքստ — գրություններ պատկերի վրա։ Տիտրը կարելի է տեղաշարժել հենց կադրում։',
  },
  'mvideo.g.trans': {
    ru: 'Переходы — один клип плавно сменяет другой вместо резкой склейки.',
    en: 'Transitions — one clip flows into the next instead of a hard cut.',
    hy: 'Անցումներ — մի հոլովակը սահուն փոխարինում է մյուսին՝ կտրուկ կցվանքի փոխարեն։',
  },
  'mvideo.g.color': {
    ru: 'Цвет — делает клип светлее, теплее, сочнее или чёрно-белым.',
    en: 'Colour — makes a clip brighter, warmer, more vivid or black and white.',
    hy: 'Գույն — հոլովակը դարձնում է ավելի լուսավոր, տաք, վառ կամ սև-սպիտակ։',
  },
  'mvideo.g.motion': {
    ru: 'Движение — наезд или проезд камеры, который оживляет фото и неподвижный план.',
    en: 'Motion — a push or a pan of the camera that brings a photo or a still shot to life.',
    hy: 'Շարժում — տեսախցիկի մոտեցում կամ սահք, որը կենդանացնում է լուսանկարը կամ անշարժ պլանը։',
  },
  'mvideo.g.layer': {
    ru: 'Слой — маленькое видео или фото в углу клипа, который стоит под линией времени.',
    en: 'Layer — a small video or photo in a corner of the clip under the playhead.',
    hy: 'Շերտ — փոքր տեսանյութ կամ լուսանկար՝ ժամանակի գծի տակի հոլովակի անկյունում։',
  },
  'mvideo.g.layers': {
    ru: 'Дорожки поверх — клипы на V2–V4 закрывают собой основное видео: для вставок и логотипов.',
    en: 'Lanes above — clips on V2 to V4 cover the main video: for cutaways and logos.',
    hy: 'Վերին շերտեր — V2–V4 շերտերի հոլովակները ծածկում են հիմնական տեսանյութը՝ ներդիրների և լոգոների համար։',
  },
  'mvideo.g.overBox': {
    ru: 'Рамка слоя — выберите клип верхней дорожки и двигайте его в кадре. Угловые точки меняют размер.',
    en: 'A layer’s box — select a clip of an upper lane and drag it on the frame. The corner dots change its size.',
    hy: 'Շերտի շրջանակ — ընտրեք վերին շերտի հոլովակը և շարժեք այն կադրում։ Անկյունային կետերը փոխում են չափը։',
  },
  'mvideo.g.magnet': {
    ru: 'Магнит — клипы при перетаскивании прилипают к соседям и к линии времени.',
    en: 'Magnet — a clip that you drag snaps to its neighbours and the playhead.',
    hy: 'Մագնիս — քաշվող հոլովակները կպչում են հարևաններին և ժամանակի գծին։',
  },
  'mvideo.g.link': {
    ru: 'Связь — титры, звуки и маркеры переезжают вместе с клипом, у которого стоят.',
    en: 'Link — captions, sounds and markers move along with the clip that they belong to.',
    hy: 'Կապ — տիտրերը, ձայներն ու նշիչները տեղափոխվում են այն հոլովակի հետ, որի մոտ են։',
  },
  'mvideo.g.build': {
    ru: 'Собрать — делает из всего монтажа один видеофайл. Бесплатно, на этом компьютере.',
    en: 'Build — makes one video file of the whole timeline. Free, and on this computer.',
    hy: 'Հավաքել — ամբողջ մոնտաժից ստեղծում է մեկ տեսաֆայլ։ Անվճար է, այս համակարգչում։',
  },
  'mvideo.g.full': {
    ru: 'Во весь экран — показывает фильм так, как его увидит зритель. Esc возвращает.',
    en: 'Full screen — shows the film as a viewer will see it. Esc brings you back.',
    hy: 'Լիաէկրան — ֆիլմը ցույց է տալիս այնպես, ինչպես կտեսնի դիտողը։ Esc-ը վերադարձնում է։',
  },
  'mvideo.g.fold': {
    ru: 'Свойства — настройки выбранного клипа справа. Второе нажатие убирает колонку и отдаёт место кадру.',
    en: 'Properties — the selected clip’s settings, on the right. A second press folds the column and gives its room to the frame.',
    hy: 'Հատկություններ — ընտրված հոլովակի կարգավորումներն աջում։ Երկրորդ սեղմումը ծալում է սյունակը և տեղը տալիս կադրին։',
  },
  'mvideo.g.bigFrame': {
    ru: 'Кадр крупнее — потяните края колонок или верхний край шкалы. Двойной щелчок сбрасывает размер.',
    en: 'A bigger frame — drag the columns’ edges or the timeline’s top edge. A double click resets the size.',
    hy: 'Ավելի մեծ կադր — քաշեք սյունակների եզրերը կամ սանդղակի վերին եզրը։ Կրկնակի սեղմումը վերականգնում է չափը։',
  },
};
