import { styleMeasures } from '../src/control-adapters/checks/g11-style.ts';
import { figure, median } from './figure.ts';

const TEXTS = {
  prose: 'Функция loadUser в src/api/users.ts теперь ждёт ответа, and the tests pass.\n',
  'one word': 'aB',
  blanks: ' ',
  'explained jargon': 'пайплайн (middleware) ',
};
for (const [name, piece] of Object.entries(TEXTS)) {
  for (const kilobytes of [100, 1000]) {
    const text = piece.repeat((kilobytes * 1000) / Buffer.byteLength(piece));
    const bytes = Buffer.byteLength(text);
    figure(
      `style of ${kilobytes} KB of ${name}`,
      await median(5, () => styleMeasures(text, bytes)),
      await median(5, () => text.split(/\s+/)),
    );
  }
}
