// A page is rearranged and edited in place in the real window, and published to a real sshd.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addProject, newChatInProject, offerProject } from './add-project.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { sshdMayRun, startSshServer } from './doubles/ssh-server.ts';
import { openPrintDialog } from './print-dialog.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

/**
 * The `.all` rule spreads an element's empty pseudo-element over the whole window. It has no
 * effect until the page with the `map` link, further down, uses the class.
 */
const STYLE =
  '<style>body{margin:0}header,section,footer{padding:24px}.all::after{position:fixed;inset:0;content:""}</style>';
const HERO = '<section id="hero"><h1>Warm clay</h1><a href="https://example.org/">Visit</a></section>';
/** All of this but the words is cut from what the frame shows. */
const VISIT = `<section><h2>Visit us</h2> <iframe src="https://maps.example/"></iframe> <p>Open online = yes, always</p>
<form action="/book"><label onclick="pick()">Name</label><input name="who"></form><script>book()</script><!-- <script> --></section>`;
/**
 * The byte order mark, the doctype and the line break are part of what is compared later, so an
 * edit that drops one of them fails the test.
 */
const pageOf = (...blocks: string[]) =>
  `\uFEFF<!doctype html>\n<html><head>${STYLE}</head><body><header>Glina</header><main>${blocks.join('')}</main><footer>2026</footer></body></html>`;

test.runIf(sshdMayRun())(
  'a page is rearranged and edited in place without losing a thing, and reaches the own server',
  async () => {
    const project = tempFolder();
    const data = join(tempFolder(), 'Application Support');
    const server = await startSshServer();
    const keyed = await startProviderService();
    keyed.pointAt(data);
    const env = { ...offerProject(project, { 'README.md': '# Pottery\n' }), LANGUAGE: 'en' };
    const { page, shot, stop } = await startWorkspace({ home: tempFolder(), data, env });
    // Registered with the test, so the three are also closed when an expectation fails halfway.
    for (const end of [stop, server.close, keyed.close]) onTestFinished(end);
    // Gathers what the first window's page throws during the whole test; the last line expects it
    // to be empty.
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.message));
    // The function is run inside the page and can't see this file's variables, so the key is
    // handed over as an argument.
    await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
    await addProject(page);
    await newChatInProject(page, 'DeepSeek');
    const col = page.locator('.agent-col[data-agent="deepseek"]');
    await col.locator('.input').fill('Мой сайт');
    await page.keyboard.press('Enter');
    await col.locator('.answer-foot').waitFor();
    await col.locator('.input').fill('/studio');
    await page.keyboard.press('Enter');
    // Set anew further down, to the separate window and then to the settings. `press` and `names`
    // read it at each call and follow along.
    let studio = page.locator('.plan-window');
    await studio.locator('.empty-state').waitFor();
    const file = join(project, 'Студия/Мой сайт/pottery.html');
    // Written once the studio has shown that it is empty, so the page has to turn up there without
    // a reload by the test.
    writeFileSync(file, pageOf(HERO, VISIT));

    const frame = studio.frameLocator('iframe');
    const press = (name: string) => studio.getByRole('button', { name, exact: true }).click();
    // Compares the whole file, with everything that the frame doesn't show. It polls because the
    // file is written some time after the press.
    const holds = (text: string) => expect.poll(() => readFileSync(file, 'utf8')).toBe(text);
    const names = () => studio.locator('.part-name .cut').allTextContents();
    await expect.poll(names).toEqual(['Header', 'Warm clay', 'Visit us', 'Footer']);
    // The press on the link has to select the section around it and not leave for the link's
    // address. It is repeated at each poll, since the frame may not be ready for the first one.
    await expect
      .poll(() =>
        frame
          .locator('a')
          .click()
          .then(() => frame.locator('#hero[data-vnt-part]').count()),
      )
      .toBe(1);
    // The hero is the first block in `main`. The header above it in the list is no place to move
    // to.
    expect(await studio.locator('.is-selected .part-up').isDisabled()).toBe(true);
    await press('Move down');
    await holds(pageOf(VISIT, HERO));
    await expect.poll(names).toEqual(['Header', 'Visit us', 'Warm clay', 'Footer']);
    // Four names become five, and the file has the hero twice. As the two are equal, the file
    // after "Remove" is the same whichever of them goes.
    await press('Repeat');
    await expect.poll(names).toHaveLength(5);
    await holds(pageOf(VISIT, HERO, HERO));
    await press('Remove');
    await expect.poll(names).toHaveLength(4);
    await holds(pageOf(VISIT, HERO));

    // Index 0 is the header, so this is "Visit us", the section with the form that the request is
    // expected to contain.
    await studio.locator('.part-name').nth(1).click();
    await press('Ask the agent to rework it');
    // Typed without a click into a field: the button itself has to put the cursor there.
    await page.keyboard.type('Make it shorter');
    await shot('site-rail');
    await page.keyboard.press('Enter');
    // In JSON the section's line break is written as an escape, so `.*` gets past it without the
    // `s` flag.
    await expect
      .poll(() => JSON.stringify(keyed.requests.at(-1)))
      .toMatch(/element <section>.*<form action.*Make it shorter/);

    // Waits until the frame's body can be edited. Keys that are pressed sooner would be lost.
    const editTexts = async () => {
      await press('Edit the texts');
      await expect
        .poll(() => frame.locator('body').evaluate((body: HTMLElement) => body.isContentEditable))
        .toBe(true);
    };
    await editTexts();
    await frame.locator('label').dblclick();
    await page.keyboard.type('Guest');
    // Replaces the first "Name", which is the label's word. The attribute `name` is in small
    // letters and stays, as does the label's `onclick`, which the double click must not cost.
    const edited = VISIT.replace('Name', 'Guest');
    await holds(pageOf(edited, HERO));
    // A new line, and at once a press beside the page: the last letters are in the file too.
    await frame.locator('h2').click();
    await page.keyboard.press('End');
    await page.keyboard.press('Enter');
    await page.keyboard.type('Daily');
    await press('Finish editing');
    const typed = pageOf(edited.replace('</h2>', '</h2><p>Daily</p>'), HERO);
    await holds(typed);

    // "Select all" means the text that is being edited, and not the form beside it.
    await editTexts();
    await frame.locator('h1').click();
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.type('Cold clay');
    const retyped = typed.replace('Warm clay', 'Cold clay');
    await holds(retyped);
    // What can't be seen stays, also when the whole page is typed over.
    await page.keyboard.press('ControlOrMeta+Home');
    await page.keyboard.press('ControlOrMeta+Shift+End');
    await page.keyboard.type('Z');
    // The section has a line break in it, hence the `s` flag. The frame and the script have to
    // stand behind the "Z" although the selection ran across them.
    await expect.poll(() => readFileSync(file, 'utf8')).toMatch(/>Z<.*<iframe.*<script>book/s);
    await press('Finish editing');
    // One press takes back the typing over of the whole page, and the file is again as it was
    // before that.
    await studio.locator('.studio-undo-btn').click();
    await holds(retyped);

    // Three clicks select a paragraph, and the way to the picture behind it.
    const photo = '<figure><img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=" alt=""></figure>';
    // A link that is stretched over the page takes no press on the words below it.
    const map = '<p>On foot: <a class="all" href="#map">map</a></p>';
    // A write from outside replaces the page that is shown. Each of these steps then waits for
    // something that the new page alone has, or the editing would begin on the old one.
    writeFileSync(file, pageOf('<p>Six stations</p>', map, photo));
    await frame.locator('figure').waitFor({ state: 'attached' });
    await editTexts();
    await frame.locator('p').first().click({ clickCount: 3 });
    await page.keyboard.type('Ten stations');
    // Two clicks beside a line select the way into the next one.
    await frame
      .locator('p')
      .first()
      .dblclick({ position: { x: 200, y: 8 } });
    // Has to land behind "stations". Had it replaced the selection, the start of the next
    // paragraph would be harmed too.
    await page.keyboard.type('!');
    await press('Finish editing');
    await holds(pageOf('<p>Ten stations!</p>', map, photo));

    // Whoever taps the number that was typed over the end of the old one calls that.
    writeFileSync(file, pageOf('<p><a href="tel:+74942000000">+7 4942 00-00-00</a></p>', photo));
    await frame.getByText('+7 4942').waitFor();
    await editTexts();
    await frame.locator('a').click();
    await page.keyboard.press('End');
    // Eight characters, eight presses: "+7 4942 " is left in the link.
    for (const _ of '00-00-00') await page.keyboard.press('Backspace');
    // With what was left, the link reads "+7 4942 45-12 88", and its digits give
    // `tel:+74942451288`. The comma ends the number, so ", daily" comes to stand behind the link.
    await page.keyboard.type('45-12 88, daily');
    await press('Finish editing');
    await holds(pageOf('<p><a href="tel:+74942451288">+7 4942 45-12 88</a>, daily</p>', photo));

    // A button stays one when its words are typed anew, and a new line doesn't double the card that it's in.
    writeFileSync(
      file,
      pageOf(
        '<div><p>Wool</p><a href="mailto:a@b.example">a@b.example</a> <a href="#wool">Buy</a></div>',
        photo,
      ),
    );
    await frame.getByText('Buy').waitFor();
    await editTexts();
    await frame.getByText('a@b').dblclick({ position: { x: 3, y: 5 } });
    await page.keyboard.press('Backspace');
    await page.keyboard.type('anna');
    // The selected word is all that the link holds. Pasted behind "Wool", it has to arrive as a
    // link to `#wool` and not as bare text.
    await frame.getByText('Buy').dblclick();
    await page.keyboard.press('ControlOrMeta+c');
    await frame.locator('p').click();
    await page.keyboard.press('End');
    await page.keyboard.press('ControlOrMeta+v');
    // The pasted link lies inside the paragraph, so `div > a` passes it over, and the last match
    // is the old "Buy".
    await frame.locator('div > a').last().click();
    await page.keyboard.press('End');
    for (const _ of 'Buy') await page.keyboard.press('Backspace');
    await page.keyboard.type('Order');
    // The first line goes on inside the link, as "Order now". The break becomes a `<br>` with
    // "Today" behind the link, and the final break adds nothing.
    await page.evaluate(() => navigator.clipboard.writeText(' now\nToday\n'));
    await page.keyboard.press('ControlOrMeta+v');
    await press('Finish editing');
    const copy = '<p>Wool<a href="#wool">Buy</a></p>';
    const mail = '<a href="mailto:anna@b.example">anna@b.example</a>';
    await holds(pageOf(`<div>${copy}${mail} <a href="#wool">Order now</a><br>Today</div>`, photo));

    // What holds the words stays also when they are pasted or come from an input method. Moved ones take their new line's look.
    const answer = '<details open=""><summary>Post?</summary><p>Yes</p></details>';
    const links = '<div><a href="#buy">Buy</a> <a href="#call">Call</a></div>';
    const form = '<form action="/book"><p>Day</p><button>Send</button></form>';
    writeFileSync(file, pageOf('<h2>Soap</h2><p>, soft</p>', answer, links, form));
    await frame.getByText('Yes').waitFor();
    await editTexts();
    await frame.getByText('Yes').click({ clickCount: 3 });
    await page.keyboard.type('In a day');
    await frame.getByText('Buy').dblclick();
    // Playwright's keyboard has no composing, so the input method is played over the browser's
    // debugging protocol: two drafts, the second in place of the first, and then the text that is
    // settled on. Each draft has two characters, so position 2 is its end.
    const keys = await page.context().newCDPSession(page);
    for (const text of ['ちゅ', '注文'])
      await keys.send('Input.imeSetComposition', { text, selectionStart: 2, selectionEnd: 2 });
    await keys.send('Input.insertText', { text: '注文' });
    await page.evaluate(() => navigator.clipboard.writeText('Call us'));
    await frame.getByText('Call').dblclick();
    await page.keyboard.press('ControlOrMeta+v');
    await page.evaluate(() => {
      const lines = new Blob(['<p>time</p><p>or night</p>'], { type: 'text/html' });
      return navigator.clipboard.write([new ClipboardItem({ [lines.type]: lines })]);
    });
    // Without `exact`, the search ignores case and takes parts of a text, so "In a day" would
    // match as well.
    await frame.getByText('Day', { exact: true }).click();
    await page.keyboard.press('End');
    // The first pasted line joins the one with the cursor, "Day" and "time" making "Daytime". The
    // second becomes a paragraph of its own, still before the form's button.
    await page.keyboard.press('ControlOrMeta+v');
    await frame.getByText(', soft').click();
    await page.keyboard.press('Home');
    await page.keyboard.press('Backspace');
    await press('Finish editing');
    const named = links.replace('Buy', '注文').replace('Call', 'Call us');
    const filled = form.replace('Day', 'Daytime</p><p>or night');
    await holds(pageOf('<h2>Soap, soft</h2>', answer.replace('Yes', 'In a day'), named, filled));

    // A photo that is pasted over one with a link has that link, and one that is deleted leaves no empty line.
    const image = '<img width="40" height="40" src="data:image/gif;base64,R0lGODlhAQABAAAAACw=">';
    // The picture itself is a single pixel; the width and height give the clicks something to hit.
    const places = `<div><a href="#sea">${image}</a><h2>Sea</h2></div><div>${image}<h2>Hill</h2></div>`;
    writeFileSync(file, pageOf(places));
    await frame.getByText('Hill').waitFor();
    await editTexts();
    await page.evaluate(async () => {
      const canvas = new OffscreenCanvas(9, 9);
      // The context isn't used, but Chromium makes no blob from a canvas that has none.
      canvas.getContext('2d');
      const type = 'image/png';
      await navigator.clipboard.write([new ClipboardItem({ [type]: await canvas.convertToBlob({ type }) })]);
    });
    await frame.locator('img').first().click();
    await page.keyboard.press('ControlOrMeta+v');
    // The pasted PNG is put in as WebP, which takes a moment. The next click waits for that.
    await frame.locator('[src*=webp]').waitFor();
    await frame.locator('img').last().click();
    await page.keyboard.press('Delete');
    await press('Finish editing');
    await expect
      .poll(() => readFileSync(file, 'utf8'))
      .toMatch(/<a href="#sea"><img [^>]*webp[^>]*><\/a>(<br>)?<h2>Sea<\/h2><\/div><div><h2>Hill/);

    // The lines that stay are spelled as before: an agent looks for those that it wrote.
    const byAgent = `<!DOCTYPE html>\n<html lang=en>\n<head>\n<title>Glina</title>\n</head>\n<body>\n<h1>Prices</h1>\n<p>Per cup &ndash; 5</p>
<table>\n<tr><td>Small<td>5\n</table>\n<p>Daily<br/>10 to 18 h</p>\n</body>\n</html>\n`;
    // Unquoted attributes, `&ndash;`, open table cells and `<br/>` would all be respelled if the
    // page were written out from the browser's tree. The second round has CRLF line ends and
    // another heading, so the wait below can't be met by the "Prices now" of the first.
    for (const text of [byAgent, byAgent.replace('Prices', 'Costs').replaceAll('\n', '\r\n')]) {
      writeFileSync(file, text);
      await frame.getByText(/Prices$|Costs$/).waitFor();
      await editTexts();
      await frame.locator('h1').click();
      await page.keyboard.press('End');
      await page.keyboard.type(' now');
      await press('Finish editing');
      await holds(text.replace('</h1>', ' now</h1>'));
    }

    // What an agent changes meanwhile shows beside the cursor, and the next letters land where that stands.
    const day = (...lines: string[]) => pageOf(`<h2>Open day</h2>${lines.join('')}`, photo);
    writeFileSync(file, day('<p>12 to 17 h</p><a href="#old">Map</a><script>go()</script>'));
    await frame.getByText('17 h').waitFor();
    await editTexts();
    await frame.locator('h2').click();
    await page.keyboard.press('End');
    const news = ['<p style="color: red">12 to 18 h</p><a href="#new">Map</a>', '<ul><li>Tea</li></ul>'];
    // Changes the style in the head, so the second round shows that more than the body is taken
    // over during editing.
    const blue = (text: string) => text.replace('<style>', '<style>h2{color:#00f}');
    for (const [typed, write] of [
      [' in', day(...news)],
      [' May', blue(day('<p>New</p>', ...news))],
    ] as const) {
      await page.keyboard.type(typed);
      const own = await frame.locator('h2').textContent();
      // The typed letters have to be in the file before the agent's version is written over it.
      // That version carries the heading as it now reads, "Open day in" and then "Open day in
      // May".
      await expect.poll(() => readFileSync(file, 'utf8')).toContain(`>${own}<`);
      writeFileSync(file, write.replace('Open day', own ?? ''));
      await frame.getByText(write.includes('New') ? 'New' : '18 h').waitFor();
    }
    expect(await frame.locator('h2').evaluate((line) => getComputedStyle(line).color)).toBe('rgb(0, 0, 255)');
    expect(await names()).toContain('New');
    // No click comes before this, so the cursor must have outlived both changes for the mark to
    // land behind "May".
    await page.keyboard.type('!');
    await press('Finish editing');
    await holds(blue(day('<p>New</p>', ...news)).replace('Open day', 'Open day in May!'));

    // Neither half of a link takes along what keeps it from navigating in the frame.
    const visit = pageOf('<p><a href="https://example.org/">Visit</a></p>', photo);
    writeFileSync(file, visit);
    await frame.getByText('Visit').waitFor();
    await editTexts();
    // The click lands in the middle of the word, so the line break cuts the link in two.
    await frame.locator('a').click();
    await page.keyboard.press('Enter');
    await press('Finish editing');
    // Matches links that have `href` and no other attribute. A half with anything more on it would
    // not be counted, and the length would fall short of 2.
    await expect.poll(() => readFileSync(file, 'utf8').match(/<a href="[^"]*">/g)).toHaveLength(2);
    await studio.locator('.studio-undo-btn').click();
    await holds(visit);

    // Paper has all the slides that the window scrolls to, and all of their width.
    const slides = '<main><p>One</p><p>Two</p></main>';
    writeFileSync(
      file,
      `<style>main{height:100vh;overflow:auto}p{width:1500px;height:100vh}</style>${slides}`,
    );
    await frame.getByText('Two').waitFor({ state: 'attached' });
    await openPrintDialog(page);
    const onPaper = (main: HTMLElement) => [
      getComputedStyle(main).overflowY,
      Number(main.ownerDocument.documentElement.style.zoom) < 0.5,
    ];
    // With its own scrolling left in place, `main` would be one window high and the second slide
    // would be cut off on paper.
    await expect
      .poll(() => page.frameLocator('.printed-page').locator('main').evaluate(onPaper))
      .toEqual(['visible', true]);
    // A poster that fills a sheet stays on one, though its width would give way.
    writeFileSync(file, '<style>body{display:flex}div{width:794px;height:1123px}</style><div>Jazz</div>');
    await frame.getByText('Jazz').waitFor();
    await openPrintDialog(page);
    const poster = page.frameLocator('.printed-page').getByText('Jazz');
    // The poster is 1123 px high by its style, so less than 900 means that it was made smaller as
    // a whole. Had the flex row merely squeezed its width, the height would have stayed.
    await expect.poll(async () => (await poster.boundingBox())?.height).toBeLessThan(900);
    // The page from the earlier edit comes back, because it is what the server's copy is compared
    // with below.
    writeFileSync(file, typed);
    await frame.locator('h2').waitFor();

    // The rest happens in a window of its own.
    await studio.locator('[data-section="dev"]').click();
    // Whoever prints a page may have pressed it before.
    await studio.frameLocator('.dev-browser iframe').locator('h2').click();
    await openPrintDialog(page);
    await page.frameLocator('.printed-page').locator('h2').waitFor({ state: 'attached' });
    // The wait for the new window begins before the click that opens it, or its event could be
    // missed.
    const [apart] = await Promise.all([
      page.context().waitForEvent('page'),
      studio.locator('.plan-detach').click(),
    ]);
    // From here `press` works in the separate window. `frame` was made from the earlier locator
    // and still belongs to the first one.
    studio = apart.locator('body');
    await press('Publish');
    const dialog = studio.locator('.own-server');
    for (const [name, value] of Object.entries(server.fields))
      await dialog.locator(`[name="${name}"]`).fill(value);
    await dialog.locator('[name="url"]').fill('https://glina.example');
    await press('Check and save');
    // This first check is meant to fail: the server doesn't know the key yet that the dialog shows
    // in its read-only field. It is let in two lines below, and the same button is pressed again
    // with the fields still filled.
    await dialog.getByText('The server refused the key').waitFor();
    await apart.screenshot({ path: '.shots/site-server.png' });
    server.authorize(await dialog.locator('[readonly]').inputValue());
    await press('Check and save');
    // What the person wanted goes on.
    await studio.getByRole('button', { name: 'Open the site' }).waitFor();
    const site = join(server.home, 'site');
    // One page gives two files: it is there under its own name and as `index.html`, which a web
    // server shows for the bare address.
    expect([readdirSync(site), readFileSync(join(site, 'index.html'), 'utf8')]).toEqual([
      ['index.html', 'pottery.html'],
      typed,
    ]);
    // The word of a broken line leaves the button free that is to be pressed again, also on a small screen.
    const size = apart.viewportSize();
    await apart.setViewportSize({ width: 1040, height: 612 });
    server.cutAfter(1);
    await press('Publish');
    await studio.getByText("The server doesn't answer").waitFor();
    // Asks the browser what lies on top at the middle of the button. If the message covered it,
    // that would be another element.
    const isFree = await studio.locator('.dev-publish').evaluate((button) => {
      const { x, y, width, height } = button.getBoundingClientRect();
      return button.ownerDocument.elementFromPoint(x + width / 2, y + height / 2) === button;
    });
    expect(isFree).toBe(true);
    // Lifts the cut, so that the next refusal comes from the changed host key and not from a
    // broken line.
    server.cutAfter(Number.POSITIVE_INFINITY);
    if (size) await apart.setViewportSize(size);
    server.changeHostKey();
    await press('Publish');
    await studio.getByText("The server's own key has changed").waitFor();
    await apart.screenshot({ path: '.shots/site-refused.png' });

    // Back in the first window. `studio` becomes its whole body, so that `press` finds the buttons
    // of the settings too.
    await openSettings(page, 'connections');
    studio = page.locator('body');
    await studio.getByText('@127.0.0.1 · ~/site').scrollIntoViewIfNeeded();
    await shot('site-card');
    await press('Forget');
    await page.locator('.confirm .danger').click();
    await page.locator('[data-conn="server"] .status.off').waitFor();
    // Forgetting has to take the stored entry off the disk, and not just switch the card to "off".
    expect([existsSync(join(data, 'own-server')), errors]).toEqual([false, []]);
  },
);
