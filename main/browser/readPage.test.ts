/*
 * Checks what the assistant is told when it reads a page, clicks, types, lists cookies or takes a
 * picture, word for word where the wording matters. The calls run against one real tab, which the
 * mocked `sitePage` hands out together with logs that a test can fill. Tab, logs and fences
 * outlive a single test, so a test that changes the logs or raises a fence puts them back before
 * it ends.
 */
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { beforeAll, expect, test, vi } from 'vitest';
import { openShownPage, serveSite } from '../test/shownPage';
import { clickText, typeInto } from './actOnPage';
import { dropFences, fence } from './fences';
import { readNetwork, readPage } from './readPage';
import { listCookies } from './siteData';
import type { SitePage } from './sitePage';

/**
 * Hoisted because the factory of `vi.mock` runs before the imports. The factory's functions read
 * these fields at each call, so tests can swap the page and the logs.
 */
const shown = vi.hoisted(() => ({
  site: undefined as SitePage | undefined,
  logs: { console: [] as string[], network: [] as string[] },
}));
vi.mock('./sitePage', () => ({ sitePage: () => shown.site, siteLogs: () => shown.logs }));

let tab: Awaited<ReturnType<typeof openShownPage>>;
beforeAll(async () => {
  tab = await openShownPage();
});

/** Opens a page with this body. */
async function show(body: string): Promise<void> {
  shown.site = tab.site;
  const site = await serveSite({ '/': `<!doctype html><title>Garden</title>${body}` });
  await tab.page.goto(`${site}/`);
}
/** What stands between the marks. */
const wordsOf = (text: string) =>
  /<untrusted ([\w-]+): page content>\n([\s\S]*)\n<\/untrusted \1>/.exec(text)?.[2];

// Covers what must not come through: the password and the hidden field appear by placeholder and
// name instead of value, the hidden paragraph is missing, and the key in the console line is
// masked.
test('a page reads as its text, its controls and its console, all between marks', async () => {
  await show(`<h1>Beds</h1> <p>Water  the
    beans.</p><button>Water all</button> <a href="/plan">Plan</a>
    <input type="password" value="hunter2" placeholder="Password">
    <input type="hidden" name="ticket" value="a1b2c3"><p hidden>Compost</p>`);
  shown.logs.console = ['error: sk-abcdefghijklmnopqrst is refused (app.js:3)'];
  const answer = await readPage(1);
  // The logs are shared, so this line would otherwise turn up in the answers of later tests.
  shown.logs.console = [];
  expect(answer).toMatchObject({ ok: true, parts: 1, fenced: true });
  expect(wordsOf(answer.text)?.split('\n').slice(1)).toEqual([
    'Title: Garden',
    'Controls:',
    'button: Water all',
    'a: Plan',
    'input: Password',
    'input: ticket',
    '',
    'Beds Water the beans. Water all Plan',
    '',
    'Console:',
    'error: <secret> is refused (app.js:3)',
  ]);
  expect(answer.text.startsWith('Part 1 of 1 (scrolled to 0px of 600px)\n')).toBe(true);
});

test('a page without any element reads as empty', async () => {
  await show('Beds');
  // `document.open()` removes even the root element, so both the body and the scrolling element
  // are null when the script reads. `void` keeps the document from becoming the result.
  await tab.page.evaluate(() => void document.open());
  expect(wordsOf((await readPage(1)).text)).toContain('(nothing rendered in this part)');
});

// Text is cut into equal shares, rounded up. 40,000 characters in 12 parts make 3334 each, so part
// 12 starts at 36,674 and has the last 3326. The tiny font keeps the text on few screens, so that
// its length decides the number of parts.
test.each([
  ['an empty page', '', 1, 1, '(nothing rendered in this part)'],
  ['one screen with 9000 characters', 'x'.repeat(9000), 2, 3, 'x'.repeat(3000)],
  ['40,000 characters', 'x'.repeat(40_000), 12, 12, 'x'.repeat(3326)],
])('%s', async (_name, text, part, parts, expected) => {
  await show(`<style>body { margin: 0; font-size: 1px; word-break: break-all }</style>${text}`);
  const answer = await readPage(part);
  expect(answer.parts).toBe(parts);
  expect(wordsOf(answer.text)?.split('\n\n')[1]).toBe(expected);
});

// 3000px on a screen of 600px make 5 parts, and the 2400px left to scroll are spread over 4 steps.
// Part 3 is therefore at 1200px. Anything that is no number counts as part 1, fractions are
// rounded down, and too high a part becomes the last.
test('a long page is read from its top to its bottom', async () => {
  await show('<style>body { margin: 0 }</style><div style="height: 3000px">Beans</div>');
  const ends = async (part: unknown) => {
    const lines = (await readPage(part)).text.split('\n');
    return [lines[0], lines.at(-1)];
  };
  const next = 'There is more below. Call look_at_page with part';
  expect(await ends('nothing')).toEqual([
    'Part 1 of 5 (scrolled to 0px of 3000px)',
    `${next} 2 to keep reading.`,
  ]);
  expect(await ends(3.7)).toEqual([
    'Part 3 of 5 (scrolled to 1200px of 3000px)',
    `${next} 4 to keep reading.`,
  ]);
  expect(await ends(99)).toEqual([
    'Part 5 of 5 (scrolled to 2400px of 3000px)',
    'That is the end of the page.',
  ]);
});

test('a button is found by its label, and the whole label comes first', async () => {
  await show(`<button>Save as…</button><button onclick="document.title = 'saved'">  SAVE
    </button><a aria-label="Help me">?</a>`);
  // biome-ignore format: one line each
  expect([await clickText(' save '), await clickText('as'), await clickText(' '), await clickText('Delete')]).toEqual([
    { ok: true, text: 'Clicked save.' },
    { ok: true, text: 'Clicked save as….' },
    { ok: false, text: 'Nothing to click.' },
    { ok: false, text: 'Nothing on the page says that.' },
  ]);
  expect(await tab.page.title()).toBe('saved');
});

test('typing replaces what a field holds, also where the page watches the field', async () => {
  await show(`<input type="hidden" name="id"><input name="bed" value="1"><label>Your notes
    <textarea id="notes">old</textarea></label><div contenteditable="true" aria-label="Plan">old</div>`);
  await tab.page.evaluate(() => {
    const bed = document.querySelector<HTMLInputElement>('[name=bed]');
    if (!bed) return;
    // Stands for a framework that puts its own `value` on the element. Plain assignment would end
    // in this empty setter, so the text has to go through the prototype's setter, and the page
    // learns of it from the `input` event.
    Object.defineProperty(bed, 'value', { set: () => {}, get: () => 'kept' });
    bed.addEventListener('input', () => {
      document.title = 'noticed';
    });
  });
  // Without a hint the focused field is taken, or else the first. Nothing is focused yet and the
  // hidden input doesn't count, so it is "bed".
  expect((await typeInto('2')).text).toBe('Typed into bed.');
  expect((await typeInto(`"]');`, 'your notes')).text).toBe('Typed into notes.');
  expect((await typeInto('beans', 'plan')).text).toBe('Typed into the field.');
  // The order matters: the editable block still has the focus from the call before, so "peas"
  // replaces "beans" there and not the content of the first field.
  expect((await typeInto('peas')).text).toBe('Typed into the field.');
  expect((await typeInto('peas', 'shed')).text).toBe('No field like that on the page.');
  expect(await tab.page.title()).toBe('noticed');
  expect(await tab.page.locator('#notes').inputValue()).toBe(`"]');`);
  expect(await tab.page.locator('div').innerText()).toBe('peas');
});

test('cookies are listed without their values', async () => {
  await show('');
  // The heading names the host with its port. Cookies belong to a host name without a port, so
  // their lines use `hostname`.
  const { hostname, host } = new URL(tab.page.url());
  const expires = Math.round(Date.now() / 1000) + 86_400;
  await tab.page.context().addCookies([
    { name: 'bed', value: 'secret', domain: hostname, path: '/', httpOnly: true, sameSite: 'Lax' },
    { name: 'plan', value: 'secret', domain: hostname, path: '/', expires },
  ]);
  expect((await listCookies()).text.split('\n')).toEqual([
    `Cookies for ${host} (values withheld):`,
    `bed — ${hostname}/ (httpOnly, session, sameSite=lax)`,
    `plan — ${hostname}/ (expires ${new Date(expires * 1000).toISOString().slice(0, 16)}, sameSite=lax)`,
  ]);
});

test('a chat reads and clicks in its own app only, also when the click leads elsewhere', async () => {
  const elsewhere = await serveSite({ '/': 'Elsewhere' });
  // The handler asks to leave and then keeps the script busy for 300ms, so the move is already
  // under way when the click returns. The click must still count as done.
  await show(
    `<a href="#" onclick="location.href = '${elsewhere}'; for (const end = Date.now() + 300; Date.now() < end;);">Leave</a>`,
  );
  const home = tab.page.url();
  fence('chat', [home]);
  expect((await clickText('leave', 'chat')).ok).toBe(true);
  await tab.page.waitForURL(`${elsewhere}/`);

  const refusal = {
    ok: false,
    text: `The page is on ${elsewhere}/, outside the app this chat may use — nothing was done there.`,
  };
  expect(await clickText('leave', 'chat')).toEqual(refusal);
  expect(await readPage(1, 'chat')).toEqual({ ...refusal, parts: 0, fenced: false });
  expect(await readNetwork('chat')).toEqual(refusal);
  // A call without a fence has to respect the standing one, so it gets the same refusal until the
  // fences are dropped.
  expect(await readPage(1)).toMatchObject(refusal);
  dropFences();
  expect((await readPage(1)).ok).toBe(true);
});

test('a picture of the page has one copy, which only the user can read', async () => {
  const stateDir = temporaryFolder();
  vi.stubEnv('BRENVIK_STATE_DIR', stateDir);
  // Imported only now, because a static import would run the module before the state folder is
  // set.
  const { capturePage } = await import('./capturePage');
  await show('Beds');
  const file = join(stateDir, 'assistant-page.jpg');
  const picture = await capturePage();
  expect(picture).toMatchObject({ mimeType: 'image/jpeg', width: 1000, height: 600, file });
  expect(await readFile(file, 'base64')).toBe(picture?.base64);
  // The mask leaves only the permission bits: the owner may read and write, nobody else anything.
  expect((await stat(file)).mode & 0o777).toBe(0o600);

  // An origin includes the port, so the page is outside this fence and no picture is given.
  fence('chat', ['http://localhost:1']);
  expect(await capturePage('chat')).toBe(null);
  dropFences();
});

// With no page there is nothing to mark or count, so reading answers with 0 parts and `fenced:
// false`. `show` sets the site anew, so a test that opens a page doesn't depend on this one.
test('nothing open is told in words', async () => {
  shown.site = undefined;
  const text = 'No page is open.';
  expect([await readPage(1), await clickText('Save'), await readNetwork()]).toEqual([
    { ok: false, text, parts: 0, fenced: false },
    { ok: false, text },
    { ok: false, text },
  ]);
});
