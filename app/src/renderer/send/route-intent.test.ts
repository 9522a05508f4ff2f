import { expect, test } from 'vitest';
import { isInfoQuestion } from './route-intent.ts';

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
])('a task: %s', (text) => expect(isInfoQuestion(text)).toBe(false));

test.each([
  undefined,
  'как подключить Gemini?',
  'это кодекс-лимиты, когда восстановится — через 3,5 часа или как?',
  'что значит fix the build',
  'fix the build?',
  'how do I need to connect',
  'make all -j4',
  'build failed yesterday',
])('a question: %s', (text) => expect(isInfoQuestion(text)).toBe(true));
