import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { deletionsIn, refusedAtOnce, refusedInCopy } from './refused-commands.ts';

const isLeft = (line: string, stderr = '') =>
  refusedInCopy(
    { executable: '/bin/sh', argv: ['-c', line], cwd: '/' },
    { outcome: 'FAILED', value: { stderr }, summary: {} },
  ) !== undefined;

test.each([
  'git commit -am "Welcome patches"',
  `git add -A && git commit -m "$(cat <<'EOF'\nOne; two\nEOF\n)"`,
  'cd app && git -c user.name=x commit -m x 2>&1 | tail -3',
  'git status && git push',
  'rm old.js && git commit -am x',
  'git mv a.js b.js && git commit -m x',
  'git init',
  'git tag v1',
  'npm install left-pad',
  'npm audit fix --force',
  'yarn add left-pad --dry-run',
  'CI=1 npm ci',
  'python3 -m pip install requests',
  'pip install -e .',
  'sudo apt-get install -y jq',
])("%s is the person's to run", (line) => expect(isLeft(line)).toBe(true));

test.each([
  'npm test',
  'npm test; git commit -am x',
  'npm install && npm test',
  'npm install --package-lock-only',
  'pip install --help',
  'sh -c "npm test; git commit -am x"',
  'node build.js; git add -A',
  'echo x > a.txt && git commit -am x',
  'git comit -am x',
  'git status',
  'git branch --contains HEAD',
  'git tag --sort=-v:refname',
  'git stash list',
  'git merge-file a b c',
  'git restore a.js',
  'git reset --hard',
  'go install ./...',
  'rm old.js',
])('%s fails for a reason of its own', (line) => expect(isLeft(line)).toBe(false));

test.each([
  ['python3 -m pytest -q && git add -A && GIT_EDITOR=true git rebase --continue', true],
  ['echo x > a.txt && git commit -am x', true],
  ['if npm test; then git add -A; fi', true],
  ['git merge --no-commit origin/jonas && npm test', true],
  ['git bisect start HEAD v1 && git bisect run npm test', true],
  ['git diff main jonas | git apply --3way', true],
  ['git diff main jonas | git apply', false],
  ['git apply fix-3.patch', false],
  ['git stash; npm test', false],
  ['npm test # then git add -A', false],
  ['git diff; npm test && git log -1', false],
  ['cat > HELP.md <<EOF\nSave it:\ngit commit -am x\nEOF', false],
  ['echo "git add -A" >> save.sh', false],
  ['git clone -q . /tmp/before && cd /tmp/before && git add -A', false],
])('what `%s` does to git is refused before a card: %s', (line, isRefused) => {
  const { rule = '' } = refusedAtOnce({ executable: '/bin/sh', argv: ['-c', line], cwd: '/' }, '/p') ?? {};
  expect(rule.includes('rest of the line')).toBe(isRefused);
});

test('an undo and a move that git itself has to make are told the way, in a shell and without one', () => {
  const stderr = "fatal: Unable to create '/p/.git/index.lock': Read-only file system";
  expect(isLeft('git -C app mv a.js b.js', stderr)).toBe(true);
  expect(isLeft('cd app && git restore a.js', stderr)).toBe(true);
  expect(isLeft('git -C app reset --hard', stderr)).toBe(true);
  expect(isLeft('git checkout -- a.js && npm run build', stderr)).toBe(true);
  const plain = { executable: '/usr/bin/git', argv: ['checkout', '--', 'a.js'], cwd: '/' };
  expect(refusedInCopy(plain, { outcome: 'FAILED', value: { stderr }, summary: {} })).toBeDefined();
});

test('an install that finds the project broken has failed', () =>
  expect(isLeft('npm install', 'npm error code EJSONPARSE')).toBe(false));

test.each([
  ['npm start', true],
  ['cd app && PORT=8080 npm run dev', true],
  ['python3 -m http.server 8000', true],
  ['npm start & sleep 2; curl -s localhost:8080', false],
  ['timeout 20 npm start', false],
  ['PORT=4998 timeout 6 node app.js', false],
  ['env PORT=4998 timeout 6 npm start', false],
  ['PORT=4998 npm start', true],
  ['npm test', false],
  ['jupyter nbconvert --execute a.ipynb', false],
])('`%s` would only keep an app running that nobody can reach: %s', (line, isRefused) => {
  const { rule = '' } = refusedAtOnce({ executable: '/bin/sh', argv: ['-c', line], cwd: '/' }, '/') ?? {};
  expect(rule.includes('neither see nor reach')).toBe(isRefused);
});

test.each([
  ['go run .', 'func main() { fmt.Println(1) }', false],
  ['cd cmd && go run . costs.csv', 'func main() { rootCmd.Execute() }', false],
  ['go run .', 'func main() { log.Fatal(http.ListenAndServe(":8080", nil)) }', true],
  ['printf "package main" > /tmp/hi.go; go run /tmp/hi.go', 'func main() {}', false],
  [
    'go run -race ./cmd import costs.csv',
    'func main() { log.Fatal(http.ListenAndServe(":8080", nil)) }',
    false,
  ],
  ['go run . -port 80 --help', 'func main() { log.Fatal(http.ListenAndServe(":8080", nil)) }', false],
  ['go run ./cmd api', 'func main() { log.Fatal(http.ListenAndServe(":8080", nil)) }', true],
])('`%s` of %j is an app that goes on: %s', (line, code, isRefused) => {
  const cwd = tempFolder();
  mkdirSync(join(cwd, 'cmd'));
  for (const name of ['main.go', 'cmd/main.go']) writeFileSync(join(cwd, name), code);
  const command = { executable: '/bin/sh', argv: ['-c', line], cwd };
  expect(refusedAtOnce(command, cwd) !== undefined).toBe(isRefused);
});

test.each([
  ['rmdir */', ['Lenz']],
  ['rmdir *', ['Lenz']],
  ['rm -r L*/ a.pdf', ['Lenz', 'a.pdf']],
  ['rm *', ['Lenz', 'a.pdf']],
  ['rmdir a.pdf', []],
])('what `%s` would delete is known by name', (line, names) => {
  const cwd = tempFolder();
  mkdirSync(join(cwd, 'Lenz'));
  writeFileSync(join(cwd, 'a.pdf'), '');
  const deleted = deletionsIn({ executable: '/bin/sh', argv: ['-c', line], cwd }, cwd);
  expect(deleted.sort()).toEqual(names.map((name) => join(cwd, name)));
});
