/*
 * Checks the strict and the loose cut of shell lines, the naming of programs and the writing out
 * of `for` loops. The strict cut must answer null where the shell could read a sign differently,
 * while the loose one gives up only on a quote left open.
 */
import { expect, test } from 'vitest';
import { programName, scanLooseSegments, scanSubCommands } from './line-scanner.ts';
import { expandForLoops } from './step-effect-loops.ts';

// Redirections stay among the words here, so `2>&1` comes back as one word.
test.each([
  ['echo "price: $" "a $ b" "\\$x"', [['echo', 'price: $', 'a $ b', '$x']]],
  ['rg "a(b|$)" "c$|d" "e$\\|f"', [['rg', 'a(b|$)', 'c$|d', 'e$\\|f']]],
  ['ls | rg md$ | rg -v a$', [['ls'], ['rg', 'md$'], ['rg', '-v', 'a$']]],
  ['echo hi > out.txt 2>&1', [['echo', 'hi', '>', 'out.txt', '2>&1']]],
  ['a && b || c; d\ne', [['a'], ['b'], ['c'], ['d'], ['e']]],
  ['echo "$HOME"', null],
  ['echo a$$', null],
  ['rg a$\\\n(rm notes.txt)', null],
  // The shell joins the broken line, and runs what stands in the brackets.
  ['rg "a$\\\n(rm notes.txt)"', null],
  ['rg "a$\\\n{HOME}"', null],
  ['cat <<EOF', null],
  ['sleep 1 &', null],
  ['find . -del\0ete', null],
])('the strict scan of %j', (text, commands) => expect(scanSubCommands(text)).toEqual(commands));

// In `echo 2 > a 2>b` the blank has ended the first `2`, so it stays an argument; the second
// touches the sign and is dropped as a descriptor number.
test.each([
  ['git reset --hard HEAD~1', ['git,reset,--hard,HEAD~1']],
  ['echo hi > a >> b >| c &> d', ['echo,hi >a >>b >c >d']],
  ['make 2>&1 | tee log', ['make >&1', 'tee,log']],
  ['echo 2 > a 2>b', ['echo,2 >a >b']],
  ['cmd > ; ls', ['cmd', 'ls']],
  ["cat > f <<-'EOF'\nit's; rm x\n\tEOF\nls", ['cat >f', 'ls']],
  ['cat <<EOF\nnever closed', ['cat']],
  ['cat <<< EOF\nls', ['cat,<<,EOF', 'ls']],
  ['echo \\"; sudo ls; echo "a\\"b"', ['echo,"', 'sudo,ls', 'echo,a"b']],
  ["echo $'\\''; ls # it's\npwd", ["echo,'", 'ls', 'pwd']],
  ['echo "x', undefined],
])('the loose cut of %j', (text, parts) => {
  // Joining turns the inner word list into text with commas, and `?.` turns a null scan into the
  // `undefined` of the last row.
  const shown = scanLooseSegments(text)?.map(({ words, redirects }) =>
    [words, ...redirects.map(({ target, truncates }) => (truncates ? '>' : '>>') + target)].join(' '),
  );
  expect(shown).toEqual(parts);
});

test('a program is named by the end of its path, and an assignment names none', () => {
  // `A=/bin/ls` would pass as `ls` if only the end of the path were tested for an assignment.
  expect(['/usr/local/bin/rg', '.', '', 'CI=1', 'A=/bin/ls'].map(programName)).toEqual([
    'rg',
    '.',
    '',
    '',
    '',
  ]);
});

test('a loop over literal words is written out', () => {
  // Each pass becomes a line of its own that repeats what follows the loop.
  expect(expandForLoops(`for f in a b; do echo \${f}x $fx '$f'; done; echo end`)).toEqual([
    "echo ax $fx '$f'; echo end",
    "echo bx $fx '$f'; echo end",
  ]);
  expect(expandForLoops('for a in x y; do for b in p q; do cat $a$b; done; done')).toEqual(
    ['xp', 'xq', 'yp', 'yq'].map((name) => `cat ${name}`),
  );
  for (const kept of ['for path in x; do ls; done', "echo 'a; for f in x; do ls; done;'"])
    expect(expandForLoops(kept)).toEqual([kept]);
});

test('loops have their ceilings', () => {
  const over = (words: number) => `for f in ${'a '.repeat(words)}; do ls; done;`;
  expect(expandForLoops(over(64))).toHaveLength(64);
  expect(expandForLoops(over(65))).toBeNull();
  expect(expandForLoops(over(1).repeat(7))).toHaveLength(1);
  expect(expandForLoops(over(1).repeat(8))).toBeNull();
  // One word within the word limit, yet written out it would take 100,000 × 100,000 letters.
  expect(expandForLoops(`for f in ${'a'.repeat(100_000)}; do ls ${'$f '.repeat(100_000)}; done`)).toBeNull();
});
