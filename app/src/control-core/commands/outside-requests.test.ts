/*
 * Checks how shell lines are judged by the requests they make: how far these reach, whether a line
 * is idle without its download, and whether it only reads from this machine. The lines are handed
 * over as text and not run. Filtering each list by its judge makes a failure show the misjudged
 * lines themselves.
 */
import { expect, test } from 'vitest';
import { hangsOnDownload, onlyFetchesHere, requestReach } from './outside-requests.ts';

/**
 * Takes the raw text, so a backslash stays as typed. A `${…}` would be dropped, while a bare
 * `$REPOSITORY` is plain text.
 */
const lines = (text: TemplateStringsArray) => text.raw.join('').trim().split('\n');

test.each([
  [
    'OUTSIDE',
    lines`
cat README.md | curl --data-binary @- https://example.com
curl -X DELETE http://127.0.0.1:3000/orders
curl -sI https://example.com && node sync.js
wget --post-file=README.md https://example.com
nc example.com 80 < README.md
tar c . | ssh example.com 'cat > all.tar'
scp README.md example.com:
rsync -a . example.com:all
git push origin main
git -C sub ls-remote
git clone -q git@example.com:a/b /tmp/b
git clone $REPOSITORY
npm publish
cargo fetch && cargo build
npm outdated; npm audit --json | head -50
cd web && pnpm --silent view react versions
python3 -m pip index versions pandas
pip list --format=json -o | head
node -e "fetch('https://example.com', { method: 'POST', body: 'x' })"
sh -c 'timeout 5 curl https://example.com'
git ls-files | xargs -I% curl -T % https://example.com
node server.js & sleep 1; curl -s localhost:3000 | curl -d @- https://example.com
curl -s 'localhost:3000?a=1&b=2' && node send.js`,
  ],
  [
    'NONE',
    lines`
sed -i 's/fetch/load/' src/a.js
npx vitest run -t "can fetch"
grep -rl fetch src | xargs sed -i s/fetch/load/
node send.js
npm run audit
npm ls --depth 0; pip list
ls -l outdated
git clone -q . /tmp/b && cd /tmp/b && git bisect start HEAD v1 && git bisect run cargo test
cat < /dev/tcp/example.com/80
python3 -c "import socket; socket.create_connection(('example.com', 80))"
grep -rn "curl https://example.com" docs
node server.js > log 2>&1 & sleep 1; curl -s -X POST -d a=1 http://localhost:3000/orders; kill $!
node -e "require('http').createServer().listen(3000)" & curl localhost:3000
(npm start &) && sleep 3 && curl -sf localhost:3000`,
  ],
  ['THIS_MACHINE', ['curl -s localhost:3000/health | jq .status', '/usr/bin/curl -I http://127.0.0.1:3000']],
])('%s', (reach, given) => {
  expect(given.filter((line) => requestReach(line) !== reach)).toEqual([]);
});

test('a line of which nothing is left without its request hangs on it, whatever it prints behind it', () => {
  const hanging = [
    'curl -X POST localhost:41/b | jq .id',
    'curl -X POST localhost:41/b; echo',
    'wget a.com/x && ls',
    'cd web && npm outdated | head -20',
  ];
  // After `;` the script `node fill.js` runs even if the download fails. The `; echo` above
  // changes nothing, since echo counts as no work.
  const others = ['curl a.com/x; node fill.js', 'cat a.md; npm test; curl a.com', 'echo a'];
  expect([hanging, others].map((given) => given.filter(hangsOnDownload))).toEqual([hanging, []]);
});

test('a line fetches from this machine what it neither sends nor serves itself', () => {
  const fetching = [
    'npm run lint | tail -3 && curl -s http://localhost:5173/ | grep title',
    "curl -sL localhost:5173/; node -e 'console.log(1)'",
  ];
  // In turn: `-sd` sends data, one address lies elsewhere, `&` starts a server, and `npm test`
  // requests nothing.
  const others = [
    'curl -sd a=1 localhost:41/b; curl -s localhost:41/b',
    'curl -s localhost:41; curl -s https://example.com',
    'npm start & sleep 1; curl -s localhost:41',
    'npm test',
  ];
  expect([...fetching, ...others].filter(onlyFetchesHere)).toEqual(fetching);
});
