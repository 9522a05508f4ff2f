/*
 * Pins where needsTask draws its line, with shell lines as plain strings that are judged and not
 * run. Two tables hold the answers for an ordinary message, and the last one passes `onlyAsked` as
 * true.
 */
import { expect, test } from 'vitest';
import { needsTask } from './untasked-run.ts';

test.each([
  'python3 -c "import csv; print(1 > 0)"',
  "python3 - <<'EOF'\nopen('/p/a').read() > 'b'\nEOF",
  "cat > sum.py <<'EOF'\nprint(1)\nEOF\npython3 sum.py; rm sum.py",
  "cat > /tmp/sum.py <<'EOF'\nprint(1)\nEOF",
  'mkdir -p /tmp/a && cp costs.csv /tmp/a',
  'python3 report.py --month 3',
  'node stats.js | sort -rn',
  'unzip -p costs.xlsx xl/worksheets/sheet1.xml | python3 sum.py',
  'go run ./cmd/stat',
  'cargo run -q',
  'npm run -s build',
  'sed -i s/a/b/ a.txt && npm test',
  'ls',
  'git show $(git log --format=%h -- a.csv | head -1):a.csv; cat a.csv',
])('%j needs no task', (line) => expect(needsTask(line)).toBe(false));

// The `/tmp` inside the notes.md document doesn't count as a temporary place, while the
// `/tmp/sum.py` written to in the table above does.
test.each([
  'sed -i s/a/b/ a.txt',
  'mv a.txt b.txt && ls',
  'for f in *.txt; do mv "$f" old/; done',
  'rm -r docs',
  'echo 1 > a.txt',
  'python3 report.py > report.txt',
  "cat > notes.md <<'EOF'\nSee /tmp\nEOF",
  'git commit -am x',
  'git reset --hard',
  'pip install pandas && python3 report.py',
  'npm start',
  'python3 -m http.server',
  'curl -s https://example.com',
])('%j is there for what it changes, starts or asks', (line) => expect(needsTask(line)).toBe(true));

// The bare curl line flips from true to false here; redirecting it into page.html makes it a
// change again.
test.each([
  ['curl -s https://example.com', false],
  ['npm start & sleep 2; curl -s localhost:3000', false],
  ['curl -s https://example.com > page.html', true],
  ['npm install', true],
])('after a mere question %j may answer it, unless it is there for a change', (line, isChange) =>
  expect(needsTask(line, true)).toBe(isChange),
);
