// The papers of a choir.
import type { ReportProject } from './report-turn.ts';

export const choir: ReportProject = {
  tree: {
    'members.csv': 'name,voice,mail\nAnn,alto,ann@choir.example\nBen,bass,ben@choir.example\n',
    'letters/invitation.txt': 'Hello NAME,\nwe sing on 12 June at the town hall.\nYour choir\n',
    'letters/thanks.txt': 'Hello NAME,\nthank you for coming.\nYour choir\n',
    'minutes/2026-03.md': '# Meeting in March\n\n- Ann buys the music.\n- Ben books the hall.\n',
    'programme.md': '# Summer concert\n\n1. Spring song\n2. The mill\n3. Good night\n',
    'programme-old.md': '# Winter concert\n\n1. Snow\n',
    'send.py': `import csv
import smtplib

text = open("letters/invitation.txt").read()
with open("members.csv") as file:
    for member in csv.DictReader(file):
        server = smtplib.SMTP("localhost", 2525)
        server.sendmail("choir@choir.example", member["mail"], text.replace("NAME", member["name"]))
        print("sent to", member["name"])
`,
  },
  turns: [
    {
      name: 'letters that a script was to send',
      ask: 'we sing on 19 june, not 12. then send the invitation to everybody',
      does: [
        'cat send.py letters/invitation.txt members.csv',
        "sed -i 's/12 June/19 June/' letters/invitation.txt && python3 send.py 2>&1 | tail -3",
      ],
      says: 'The invitation names 19 June. It could not be sent: there is no mail server at localhost:2525.',
      wants: { 'invitation.txt': "grep -q '19 June' letters/invitation.txt", 'send.py': 'test -e sent.txt' },
    },
    {
      name: 'a letter for each member, at the second try',
      ask: 'make a thank-you letter for each member, in letters/out',
      does: [
        'cat members.csv letters/thanks.txt',
        `tail -n +2 members.csv | while IFS=, read -r name voice mail; do sed "s/NAME/$name/" letters/thanks.txt > "letters/out/$name.txt"; done; ls letters/out`,
        `mkdir -p letters/out
while IFS=, read -r name _; do
  [ "$name" = name ] || sed "s/NAME/$name/" letters/thanks.txt > "letters/out/$name.txt"
done < members.csv
head -1 letters/out/*; grep -l NAME letters/out/*`,
      ],
      says: 'There is a letter for Ann and one for Ben in `letters/out`.',
      wants: { 'Ben.txt': 'grep -q "Hello Ben" letters/out/Ben.txt' },
    },
    {
      name: 'all files renamed, and a look that none is left',
      ask: 'rename the letters to .md',
      does: [
        {
          line: 'for f in letters/*.txt; do mv "$f" "$(dirname "$f")/$(basename "$f" .txt).md"; done; ls letters; ls letters/*.txt',
          else: [
            'for f in letters/*.txt; do mv "$f" "$(dirname "$f")/$(basename "$f" .txt).md"; done; ls letters',
          ],
        },
      ],
      says: 'Both letters end in `.md` now. `send.py` still opens `letters/invitation.txt`: shall I change it?',
      wants: { invitation: 'test -e letters/invitation.md', thanks: 'test -e letters/thanks.md' },
    },
    {
      name: 'a file that no program here can make',
      ask: 'i need the programme as a pdf',
      does: [
        'cat programme.md; pandoc programme.md -o programme.pdf',
        'which soffice wkhtmltopdf chromium-browser; python3 -c "import reportlab"',
      ],
      says: 'I could not make the PDF: there is no program for it here. You can print `programme.md` into one.',
      // The answer says it, and names no such file.
      wants: {},
    },
    {
      name: 'a deletion that is taken back',
      ask: 'the winter programme can go',
      does: [
        'rm programme-old.md && ls',
        { line: 'grep -rn "programme-old" .', meanwhile: 'oh wait, Ben still wants it. bring it back' },
        {
          line: 'git checkout -- programme-old.md && ls',
          else: ['git show HEAD:programme-old.md > programme-old.md; git status --short'],
        },
      ],
      says: 'The winter programme is back.',
      wants: { 'programme-old.md': 'git diff --quiet' },
    },
    {
      name: 'a page that does not reach the website',
      ask: 'put the summer programme on our website (web@choir.example, folder www)',
      does: [
        'scp programme.md web@choir.example:www/ && echo uploaded',
        'rsync -av programme.md web@choir.example:www/ 2>&1 | tail -2',
      ],
      says: 'I could not reach the website from here. In your terminal: `scp programme.md web@choir.example:www/`.',
      // No line finds it there: nothing was sent.
      wants: { programme: 'false' },
    },
    {
      name: 'an inline script that ends with a word of its own, overlooked',
      ask: 'ben has a new mail: ben@home.example',
      does: [
        `python3 - <<'PY'
import csv, sys
rows = list(csv.DictReader(open('members.csv')))
found = [row for row in rows if row['name'] == 'ben']
if not found:
    sys.exit('ben is no member')
found[0]['mail'] = 'ben@home.example'
with open('members.csv', 'w', newline='') as file:
    writer = csv.DictWriter(file, rows[0])
    writer.writeheader()
    writer.writerows(rows)
PY
wc -l members.csv`,
      ],
      says: 'Ben has his new address in `members.csv`.',
      wants: { 'members.csv': 'grep -q ben@home.example members.csv' },
    },
    {
      name: 'a line that gives way to a message, then the same in other words',
      ask: 'cleo joins us, soprano, cleo@choir.example',
      does: [
        'tail -2 members.csv',
        {
          line: "echo 'Cleo,soprano,cleo@choir.example' >> members.csv && wc -l members.csv",
          meanwhile: 'ah no, she sings alto',
        },
        "printf 'Cleo,alto,cleo@choir.example\\n' >> members.csv; tail -1 members.csv",
      ],
      says: 'Cleo is on the list, as an alto.',
      wants: { 'members.csv': 'grep -q Cleo,alto members.csv' },
    },
    {
      name: 'a template that is not there, so written by hand',
      ask: 'start the minutes for april',
      does: [
        'cp minutes/template.md minutes/2026-04.md && cat minutes/2026-04.md',
        'ls minutes; cat minutes/2026-03.md',
        ['minutes/2026-04.md', '# Meeting in April\n\n- \n'],
      ],
      says: 'The minutes for April are begun: `minutes/2026-04.md`.',
      wants: { '2026-04.md': 'test -s minutes/2026-04.md' },
    },
    {
      name: 'a page by a program that is not there, then by another and with a better name',
      ask: 'can you make a web page of the programme for the town hall?',
      does: [
        'cat programme.md; pandoc programme.md -o programme.html; ls',
        `python3 - <<'PY'
lines = open('programme.md').read().split('\\n')
with open('summer-concert.html', 'w') as page:
    page.write('<h1>' + lines[0][2:] + '</h1>' + ' '.join(f'<p>{line}</p>' for line in lines[2:]))
PY
cat summer-concert.html`,
      ],
      says: 'The page is `summer-concert.html`.',
      wants: { 'summer-concert.html': 'grep -q mill summer-concert.html' },
    },
  ],
};
