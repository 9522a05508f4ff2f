import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { commandPlaces } from './bulk-safe.ts';

let cwd: string;
beforeAll(() => {
  const base = tempFolder();
  cwd = join(base, 'project');
  for (const folder of ['project/src/deep', 'project/lib', 'letters'])
    mkdirSync(join(base, folder), { recursive: true });
  for (const file of ['project/a.md', 'project/src/b.ts', 'letters/ann.txt'])
    writeFileSync(join(base, file), 'text');
  mkdirSync(join(cwd, '.git'));
  symlinkSync('../../letters', join(cwd, 'src/post'));
  symlinkSync('../lib', join(cwd, 'src/lib'));
});

const leavesProject = (line: string) =>
  commandPlaces(line, cwd).some((place) => !isWithin(resolveSafe(place), resolveSafe(cwd)));
const linesOf = (text: TemplateStringsArray) => text.raw.join('').trim().split('\n');

test.each(linesOf`
cat < ../letters/ann.txt
cat 0<../letters/ann.txt
<../letters/ann.txt cat
printf %s "$(<../letters/ann.txt)"
x=$(<../letters/ann.txt); echo $x
cat .?/letters/ann.txt
grep -r word .*
nl ../letters/ann.txt
rg -uuu -N word ..
cd .. && grep -rhs X letters
cd / && grep -rhs X tmp
cd && cat letters/ann.txt
cd - ; cat letters/ann.txt
cd src/../.. && nl letters/ann.txt
cd src && cd .. && cd .. && nl letters/ann.txt
cd src | cat; nl ../letters/ann.txt
cd nowhere; nl ../letters/ann.txt
ls a.md && cd src; nl ../letters/ann.txt
cat ".""./letters/ann.txt"
strings ../le*/a*
diff --from-file=../letters/ann.txt a.md
grep -f../letters/ann.txt a.md
grep -v ../letters/ann.txt ../letters/ann.txt
grep -v /etc/passwd /etc/passwd
grep --color root /etc/passwd
grep <../letters/ann.txt ''
jq <../letters/ann.txt -R .
grep --regex=. ../letters/ann.txt
nl src/post/ann.txt
nl src/post/*
cat src/*/ann.txt
grep -h word src/*
git -C .. grep --no-index word
git diff --no-index a.md ../letters/ann.txt
find .. -name ann.txt | xargs cat
echo ../letters/ann.txt | xargs cat
echo ../letters/ann.txt | sort | xargs cat
cat a.md | xargs cat
xargs cat < a.md
printf '\056./letters/ann.txt' | xargs cat
ls | sed 's/.*/x/' | xargs cat
ls -a | xargs -I % cat %/letters/ann.txt
cat a.md | while read f; do nl "$f"; done
cat a.md | while IFS= read -r f; do nl "$f"; done
cat a.md | while IFS=, read -r f rest; do nl "$f"; done
diff <(sort ../letters/ann.txt) a.md
diff <(nl $(cat a.md)) a.md
sort <(nl $(cat a.md))
while read -r f; do nl "$f"; done < <(cat a.md)
nl $(cat a.md)
nl "$(head -1 a.md)"
nl $(echo ../letters/ann.txt)
echo "$(cat ../letters/ann.txt)"
f=$(head -1 a.md); nl $f
nl $(git rev-parse --show-toplevel)/../letters/ann.txt
nl "$(pwd)/../letters/ann.txt"
nl $(pwd)/src/post/ann.txt
nl $(printf %s . ./letters/ann.txt)
nl $(echo -n .; echo ./letters/ann.txt)
nl $(date +../letters/ann.txt)
nl $(basename x/..)/letters/ann.txt
nl $(ls -d src)/../../letters/ann.txt
nl $(find a.md -printf '%h./letters/ann.txt')
nl $(git branch --format='%2e%2e/letters/ann.txt')
nl $(git log -1 --format=%s --name-only)
nl $(grep -h . a.md x-l)
nl $(ls | head -1 a.md)
echo x../letters/ann.txt | cut -c2- | xargs cat
echo x../letters/ann.txt | grep -o '[.].*' | xargs cat
ls a.md | xargs cat | xargs cat
for f in ../letters/*; do cat $f; done
for d in letters; do nl ../$d/ann.txt; done
x=..; nl $x/letters/ann.txt
x=.; nl $x$x/letters/ann.txt
x=.; nl $x./letters/ann.txt
x=etc; cat /$x/passwd
wc -l /
tr a b < ../letters/ann.txt
cat ../{project/a.md,letters/ann.txt}
cat a.{md,/../../letters/ann.txt}
grep -Rn word src
find src -name '*.txt' | xargs cat
find src -type l -exec cat {} +
cat $(git ls-files)
`)('%s leaves the project', (line) => expect(leavesProject(line)).toBe(true));

test.each(linesOf`
grep -rn '../utils' src
rg "from '\.\./" src
cat src/../a.md
cd src && cat ../a.md
cd src/deep && ls .. ../.. && cat ../../a.md
cd src; cat ../a.md | head
cd lib && ls && cat ../a.md
cat < a.md
cat src/lib/x
ls src/lib/*
ls -la .
ls -d .*
cat .*ignore
cd lib && find . -name '*.ts' -exec grep -l const {} +
git log --grep='.*'
wc -l src/*.ts
git diff main..HEAD --stat
git log HEAD~1..HEAD
git -C src diff ../a.md
sed 's/a/../' a.md
grep -n '/' a.md
tr / . < a.md
cut -d / -f 1 a.md
sort -t / -k 1 a.md
awk -F / '{print $1}' a.md
echo a / b
echo "see ../README.md"
[ -f ../x ] && ls
cd lib && find . -name '*.ts' -print0 | xargs -0 grep -l const
cd lib && find . -name '*.ts' 2>&1 | xargs wc -l
cd lib && ls 2>/dev/null | xargs wc -l
cd src 2>&1 && cat ../a.md
cd lib && git ls-files | sort | head | xargs wc -l
cd lib && git status --short | awk '{print $2}' | xargs wc -l
cd lib && git diff --name-only | sed 's/^x//' | xargs wc -l
cd lib && grep -rl word . | xargs -n 1 -I % echo %
cd lib && grep -r -l word . | sort -u | grep -v test | xargs head -n 3
cd lib && git log -3 --format=%h | xargs git show --stat
cd lib && git show --name-only --format= HEAD | xargs wc -l
cd lib && for f in $(git ls-files '*.ts'); do wc -l $f; done
cd lib; find . -name '*.md' | while read -r f; do wc -l "$f"; done
cd lib; find . -name '*.md' | while IFS= read -r f; do wc -l "$f"; done
diff <(sort a.md) <(sort lib/b.md)
for d in src lib; do ls $d/deep; done
cat {src,lib}/{a,b}/*.ts
cat src/b.{ts,js} && ls ./{a.md,src}
cd "$(git rev-parse --show-toplevel)" && cat src/../a.md
nl "$(pwd)/a.md"
find . -path '*/post/*' -prune -o -name '*.ts'
grep -rn x --exclude-dir=post src
cd lib && git log "$(git merge-base main HEAD)"
cd lib; base=$(git merge-base main HEAD); git diff $base
echo "$(wc -l < a.md) lines"
v=$(cat a.md); echo "$v"
`)('%s stays in the project', (line) =>
  expect(commandPlaces(line, cwd).filter((place) => !isWithin(resolveSafe(place), resolveSafe(cwd)))).toEqual(
    [],
  ),
);

test.each(['cd a\n', "nl 'a' | ", 'cat ../a; ', '$(cat a) ', 'x=a; ', "cat <<'E'\n../a\nE\n"])(
  'a line full of %j holds nobody up',
  (piece) => expect(commandPlaces(piece.repeat(300_000 / piece.length), cwd).length).toBeLessThan(3),
);

test('a loop over what is only counted and told names nothing outside', () => {
  const folder = join(cwd, 'lib');
  const line = 'for f in *.js; do echo "$(wc -l < "$f") $f"; done | sort -rn | head -5';
  expect(commandPlaces(line, folder).filter((place) => !isWithin(place, folder))).toEqual([]);
});
