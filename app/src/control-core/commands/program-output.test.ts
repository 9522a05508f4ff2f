/*
 * Checks who counts as the writer of a changed file: a program whose output nobody could read
 * beforehand, or the agent's own words in the line. `outputOf` takes the line first and gives back
 * a judge for single paths, so nothing is run and no file is needed. Two tables hold the plain
 * cases, often as near twins that differ in one word or folder. The tests after them add what the
 * line alone can't tell: scripts made earlier and files that were there before.
 */
import { expect, test } from 'vitest';
import { outputOf } from './program-output.ts';

/**
 * Stands for a program that the agent writes into the line. Its text names `scripts/days.py`, so
 * that path counts as the agent's while `docs/days.py` does not. The newline at the end lets a
 * case append its next command directly.
 */
const EDIT = "python3 - <<'PY'\np = 'scripts/days.py'\nopen(p, 'w').write('x = 1')\nPY\n";

test.each([
  ['python3 scripts/days.py', 'out/days.csv'],
  ["sed -i 's/min.*/hours/' scripts/days.py && python3 scripts/days.py && head out/days.csv", 'out/days.csv'],
  [`${EDIT}python3 scripts/days.py && tail -3 out/days.csv`, 'out/days.csv'],
  ['cp out/days.csv out/old.csv; make month 2>&1 | tail', 'out/days.csv'],
  ['cp -r out old; cp notes.md docs; make month', 'out/days.csv'],
  ['cargo build --release && cp target/release/till dist/till', 'target/release/till'],
  ['cd reports && echo 01-01-2027 | ../.venv/bin/python day.py', 'reports/day.md'],
  ['source .venv/bin/activate; python -m farm.report > report.txt', 'report.txt'],
  ["sed -i 's/1.0/1.1/' $(git ls-files '*/package.json') && npm install --offline", 'package-lock.json'],
  ["perl -pi -e 's/A/B/' src/*.ts && npx prettier --write .", 'README.md'],
  ['npm test -- -u', 'test/card.snap'],
  ['ruby import.rb', 'out/days.csv'],
  ['poetry run python import.py', 'out/days.csv'],
  ['npx --no tsx -r dotenv/config import.ts', 'out/days.csv'],
  ['node -r dotenv/config import.js', 'out/days.csv'],
  ['python3 import.py /tmp/in.csv', 'out/days.csv'],
  ['mkdir /tmp/old; (cd /tmp/old && npm test); npm run build', 'out/days.csv'],
  ['sort a.csv > /tmp/a && mv /tmp/a a.csv && make month', 'out/days.csv'],
  ['ln -s ../../packages/ui node_modules/ui && npm run build', 'packages/ui/dist/index.js'],
  ['npm run build && cp -r dist /tmp/old && tar czf site.tgz dist', 'dist/index.js'],
  ['for p in a b; do cp -r $p/dist /tmp/was/$p; done; npm run build', 'a/dist/index.js'],
  ['sed -i s/4/5/ packages/ui/index.js && npm run build', 'packages/ui/dist/index.js'],
  ['sed -i s/4/5/ src/*.js test/*.js && npm run build', 'dist/cart.js'],
  ["sed -i 's/<main>/<p>$note<\\/p><main>/' src/layout.mjs && npm run build", 'public/about.html'],
  [`sed -i -e 's/"about.html"/"us.html"/' src/layout.mjs && npm run build`, 'public/about.html'],
  [`${EDIT}npm run build`, 'docs/days.py'],
  [`sed -i "s/\\['Ida']/['Ida', 'Tom']/" test/guests.test.ts && npx tsc -p .`, 'out/test/guests.test.js'],
  [`python3 days.py && python3 -c 'print(open("out/days.csv", encoding="cp1252").read())'`, 'out/days.csv'],
  [`python3 days.py; python3 -c 'print(pd.read_csv("out/days.csv", sep=";"))'`, 'out/days.csv'],
  [`npx esbuild a.ts --outfile=dist/a.cjs && node -p "require('./dist/a.cjs').b('c > d')"`, 'dist/a.cjs'],
])('`%s` lets a program write %s', (line, path) => {
  expect(outputOf(line)(path)).toBe(true);
});

// False also covers doubt: `$page`, a `glob` or a copy out of /tmp may mean any file, so
// `notes.md` is not credited to `make`. A copy into a folder is traced by name: `cp
// drafts/notes.md docs` gives `docs/notes.md`. `open(…, "w").read()` is not taken for mere
// reading, unlike the `encoding` case above. With `npm test` as the only other program, the
// agent's words before it decide, since a test rarely writes.
test.each([
  ["sed -i 's/4/5/' out/days.csv", 'out/days.csv'],
  ['python3 scripts/days.py && echo Done > out/days.csv', 'out/days.csv'],
  ['cp new.md notes.md && make', 'notes.md'],
  ["sed 's/a/b/w notes.md' new.md && make", 'notes.md'],
  ['sed -i s/4/5/ $page && make', 'notes.md'],
  ['cp drafts/notes.md docs && make', 'docs/notes.md'],
  ['cp -r /tmp/own docs && make', 'docs/notes.md'],
  ['cargo build --release && cp target/release/till dist/till', 'dist/till'],
  ['cp dist/till target/release && cargo build --release', 'target/release/till'],
  ['cp own/till dist/till/ && cargo build --release', 'dist/till/till'],
  ['cp -r drafts/. docs && make', 'docs/notes.md'],
  ['cp -a drafts/docs . && make', 'docs/notes.md'],
  ['rsync -a drafts/ docs/; make', 'docs/old/notes.md'],
  ['rm -r docs && mv drafts docs && make', 'docs/notes.md'],
  ['cd /tmp && cp -r own /home/me/shop/docs; make', 'docs/notes.md'],
  ['cp -t docs /tmp/own/*; make', 'docs/notes.md'],
  ['cp -r $own /tmp/../home/me/shop/docs; make', 'docs/notes.md'],
  ['cp -r ../../tmp/own docs; make', 'docs/notes.md'],
  ['rsync -a /tmp/own/ docs/; make', 'docs/notes.md'],
  ['cpio -i < /tmp/own.cpio; make', 'docs/notes.md'],
  ['cd docs; sed -i s/4/5/ ./old/notes.md; make', 'docs/old/notes.md'],
  ['sed -i s/4/5/ /home/me/shop/docs/notes.md; make', 'docs/notes.md'],
  ['make && { echo Done > notes.md; }', 'notes.md'],
  ['cat new.md > notes.md; npm run build', 'notes.md'],
  ["sed -i 's/A/B/' src/*.ts && npm run build", 'src/cart.ts'],
  ["sed -i 's/A/B/' src/[a-z]*.ts && npm run build", 'src/cart.ts'],
  ["sed -i 's/A/B/' src/{cart,fees}.ts && npm run build", 'src/cart.ts'],
  ["cd src && sed -i 's/A/B/' *.ts && npm run build", 'src/cart.ts'],
  ["grep -rl A src | xargs sed -i 's/A/B/' && npm run build", 'src/cart.ts'],
  ["for f in src/*; do sed -i 's/A/B/' $f; done; make", 'src/cart.ts'],
  ['git checkout main -- . && npm run build', 'src/cart.ts'],
  [`${EDIT}npm run build`, 'scripts/days.py'],
  [`${EDIT.replace("'scripts/days.py'", "glob('*')[0]")}npm run build`, 'src/cart.ts'],
  [`${EDIT.replace("'scripts/days.py'", "f'{lang}.json'")}npm run build`, 'en.json'],
  [`${EDIT}npm test`, 'src/cart.ts'],
  [`make; python3 -c 'd = read_csv("out/days.csv"); d.to_csv("out/days.csv")'`, 'out/days.csv'],
  [`make; python3 -c 'open("out/days.csv", "w").read()'`, 'out/days.csv'],
  ["node -e 'write(names)'", 'src/cart.ts'],
  ['while read name; do echo "$name"; done < names > notes.md', 'notes.md'],
  ['make; case a in a) echo b;; esac > notes.md', 'notes.md'],
  [`make && node -e "fs.writeFileSync('dist/a.cjs', require('./b.cjs'))"`, 'dist/a.cjs'],
  [
    "cat > fix.py <<'PY'\nfor p in Path('.').rglob('*.md'): p.write_text('')\nPY\npython3 fix.py; make",
    'notes.md',
  ],
  ['python3 /tmp/fix.py', 'notes.md'],
  ['cd /tmp && python3 fix.py', 'notes.md'],
  ['cd /tmp/fix; ./fix.sh; cd -; make', 'notes.md'],
  ['/tmp/fix.sh && npm run build', 'notes.md'],
  ['npx --yes rimraf notes.md', 'notes.md'],
  ['uv run python -c "write(names)"', 'notes.md'],
  ["node -p 'write(names)'", 'notes.md'],
  ["php -r 'write(names);'", 'notes.md'],
  ["make 'open", 'notes.md'],
  ['perl -i fix.pl notes.md; make', 'notes.md'],
  ["sh <<< 'rm notes.md'", 'notes.md'],
  ['sh <(echo rm notes.md)', 'notes.md'],
  [`python3 -m zipfile -c a.zip letters && python3 -c "shutil.rmtree('letters')"`, 'letters/aunt.md'],
])('`%s` writes %s in its own words', (line, path) => {
  expect(outputOf(line)(path)).toBe(false);
});

// Without the third argument both paths would count as named, because `public/assets/` also ends
// in `/assets/`. Once the word matches a listed file exactly, only that file is meant.
test('a file that the line names is not another of that name, which a build has written', () => {
  const isOutput = outputOf(
    'cat >> assets/style.css <<E\n.a{}\nE\nnpm run build',
    [],
    ['assets/style.css', 'public/assets/style.css'],
  );
  // The arrow function keeps the index that `map` passes along from landing in `isBuild`.
  expect(['assets/style.css', 'public/assets/style.css'].map((path) => isOutput(path))).toEqual([
    false,
    true,
  ]);
});

// vitest is the program in its line and `new.test.ts` only its argument, whereas tsx runs `new.ts`
// itself. As the words of that script can't be seen, it may have written any file, so the `npm run
// docs` behind it doesn't help.
test.each([
  ['python3 scripts/new.py', false],
  ['chmod +x new.sh && ./new.sh', false],
  ['npx tsx new.ts && npm run docs', false],
  ['npx vitest run new.test.ts -u', true],
  ['npm run docs', true],
])(
  'what `%s` writes, with a script in it that the agent has just made, is the output of another: %s',
  (line, isOutput) => {
    // Bare names are enough, since `scripts/new.py` is compared by its last part.
    const made = ['new.py', 'new.sh', 'new.ts', 'new.test.ts'];
    expect(outputOf(line, made)('docs/api.md')).toBe(isOutput);
  },
);

test('a program of the project stays one when the line that runs it has written it anew', () => {
  const line = "cd bills; cat > bill.py <<'PY'\nopen(f'{month}.csv', 'w')\nPY\npython3 bill.py | tail -4";
  // With no earlier files given, `bill.py` counts as new and so as the agent's own program.
  expect(outputOf(line)('bills/may.csv')).toBe(false);
  // After `cd bills` the redirect means `bills/bill.py`, so a `bill.py` at the top of the project
  // is another file.
  expect(outputOf(line, [], ['bill.py'])('bills/may.csv')).toBe(false);
  // Here the path fits, so the script remains the project's and `may.csv` is its output.
  expect(outputOf(line, [], ['bills/bill.py'])('bills/may.csv')).toBe(true);
  // A name in `made` outweighs the file having been there before.
  expect(outputOf(line, ['bill.py'], ['bills/bill.py'])('bills/may.csv')).toBe(false);
  // The redirect now names `may.csv` itself, and a word without a folder may stand for that name
  // in any folder.
  expect(outputOf(`${line} > may.csv`, [], ['bills/bill.py'])('bills/may.csv')).toBe(false);
});
