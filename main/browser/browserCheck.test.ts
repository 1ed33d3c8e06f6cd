/*
 * Tests `verifyBrowserCheck` on small sites served for the purpose, from the steps it takes to the
 * sentences it answers or throws. The modules that supply the page and open an address are mocked,
 * and both mocks read one shared object, which `beforeAll` fills with the test's tab.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { openShownPage, serveSite } from '../test/shownPage';
import { verifyBrowserCheck } from './browserCheck';
import type { SitePage } from './sitePage';

/**
 * Hoisted because the `vi.mock` factories run before the variables of this module exist. The mocks
 * read the fields when called, so they can be set later.
 */
const shown = vi.hoisted(() => ({
  site: undefined as SitePage | undefined,
  open: async (_address: string) => {},
}));
vi.mock('./sitePage', () => ({
  sitePage: () => shown.site,
  siteLogs: () => ({ console: [], network: [] }),
}));
vi.mock('./browserView', () => ({
  openPage: async (address: string) => {
    await shown.open(address);
    return { ok: true, text: '' };
  },
}));

let tab: Awaited<ReturnType<typeof openShownPage>>;
let garden = '';
beforeAll(async () => {
  tab = await openShownPage();
  shown.site = tab.site;
  shown.open = async (address) => void (await tab.page.goto(address));
  const elsewhere = await serveSite({ '/': 'Elsewhere' });
  // The text comes 1.5 s after the click, so one look is not enough, and its two spaces have to
  // match the single one expected. The link leads to another origin.
  garden = await serveSite({
    '/': `<button onclick="setTimeout(() => document.querySelector('p').textContent = 'Beds  are watered', 1500)">
      Water</button><input name="bed"><p></p><a href="${elsewhere}">Shop</a>`,
  });
});

type Step = readonly [kind: 'expect' | 'click' | 'type', text: string, into?: string];
const check = (...steps: readonly Step[]) =>
  verifyBrowserCheck(
    {
      title: 'Watering',
      url: `${garden}/`,
      steps: steps.map(([kind, text, into]) => ({ kind, text, into })),
    },
    AbortSignal.timeout(30_000),
  );

test('a check waits for what it expects, and tells what it found', async () => {
  const steps = [
    ['type', '2', 'bed'],
    ['click', 'water'],
    ['expect', 'Beds are watered'],
  ] as const;
  expect((await check(...steps)).split('\n')).toEqual([
    `${garden}/`,
    'Typed into bed.',
    'Clicked water.',
    'Found visible text: Beds are watered',
  ]);
});

// The first row fails before a page is opened, as it has no `expect` step. After Shop, the next
// step finds the page on another origin. Weeds uses up the 10 s that an `expect` step may take.
test.each([
  ['Browser verification requires a local page and an assertion.', [['click', 'Water']]],
  [
    'Nothing on the page says that.',
    [
      ['click', 'Dig'],
      ['expect', 'Water'],
    ],
  ],
  [
    'The verification page changed. Run the check again.',
    [
      ['click', 'Shop'],
      ['expect', 'Elsewhere'],
    ],
  ],
  ['Expected visible text was not found: Weeds', [['expect', 'Weeds']]],
] as const)('a check fails with "%s"', async (problem, steps) => {
  await expect(check(...steps)).rejects.toThrow(problem);
});

test('a check never opens a page on another computer', async () => {
  const steps = [{ kind: 'expect', text: 'a' }] as const;
  // The host merely begins with `localhost`. An `expect` step is there, so the address alone must
  // cause the refusal.
  const url = 'http://localhost.example.com/';
  await expect(
    verifyBrowserCheck({ title: '', url, steps }, new AbortController().signal),
  ).rejects.toThrow('requires a local page');
});
