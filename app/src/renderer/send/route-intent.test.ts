/*
 * Pins where `isInfoQuestion` draws the line between a request for work and everything else, in
 * Russian and English, with pairs that differ by little, such as "Fix login bug" and "fix the
 * build?".
 */
import { expect, test } from 'vitest';
import { isInfoQuestion } from './route-intent.ts';

// One clear order is enough, even beside a question or after a plain statement.
test.each([
  'нужно сделать',
  'давай добавим',
  'Напишите письмо',
  'почини, почему не работает?',
  'need to connect',
  'can you fix it?',
  'help me fix',
  'It is slow. Please fix the query',
  'Let’s add a test',
  'Fix login bug',
  'Write unit tests',
  'Generate invoice template',
  'Turn this list into a table',
  'Update prices on the home page',
  'Compress hero video',
  'Research competitors',
  'Rename getUser() to loadUser()',
  'Увеличь шрифт в шапке',
  'Разберитесь с оплатой',
  'Покрасьте кнопку в синий',
  'надо выложить новую версию',
])('a task: %s', (text) => expect(isInfoQuestion(text)).toBe(false));

// A missing message, shell commands, SQL and reports that begin with a verb-like noun all count as
// questions.
test.each([
  undefined,
  'как подключить Gemini?',
  'это кодекс-лимиты, когда восстановится — через 3,5 часа или как?',
  'что значит fix the build',
  'fix the build?',
  'how do I need to connect',
  'make all -j4',
  'build failed yesterday',
  'Test results look odd, why?',
  'Test results look odd',
  'Build errors are back',
  'Write failed',
  'Почему падает сборка?',
  'CREATE TABLE users (id int);',
  'make install',
])('a question: %s', (text) => expect(isInfoQuestion(text)).toBe(true));
