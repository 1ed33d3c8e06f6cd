import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { withPage } from './support/withPage';

type Kind = 'workspace' | 'bare';
type Dropped = Readonly<Record<'opening' | 'resizing', number>>;
/** Of the measured page. */
declare const measured: {
  dropFrames(kind: Kind): Promise<Dropped>;
  openAndClose(times: number): Promise<Record<string, number>>;
};

const PAGE = 'workspace/shells/measuredPage.tsx';
const STYLE = `html, body, main { height: 100%; margin: 0 }
main { position: relative; display: flex; flex-direction: column }`;
const ROUNDS = 14;
const PANES = 100;

/** Rounds in turns; the best of each is what other work on the machine disturbed least. */
async function compareFrames(page: Page): Promise<Measurement[]> {
  const rounds: Record<Kind, Dropped[]> = { workspace: [], bare: [] };
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const kind of ['workspace', 'bare'] as const) {
      rounds[kind].push(await page.evaluate((shown) => measured.dropFrames(shown), kind));
    }
  }
  return (['opening', 'resizing'] as const).map((name) => {
    const least = (kind: Kind) => Math.min(...rounds[kind].map((dropped) => dropped[name]));
    const [ours, bare] = [least('workspace'), least('bare')];
    return {
      name: `frames dropped while ${name} twelve shells`,
      // One frame is what the rest of the machine takes now and then.
      ratio: ours / (bare + 1),
      limit: 1,
      detail: `${ours}, a bare grid ${bare}`,
    };
  });
}

async function countRemains(page: Page): Promise<Measurement> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable');
  async function openAndClose(times: number) {
    const left = await page.evaluate((count) => measured.openAndClose(count), times);
    await browser.send('HeapProfiler.collectGarbage');
    const { metrics } = await browser.send('Performance.getMetrics');
    const listeners = metrics.find(({ name }) => name === 'JSEventListeners')?.value ?? Number.NaN;
    return { ...left, listeners } as Record<string, number>;
  }
  // What a page makes once, the first panes have made.
  const before = await openAndClose(5);
  const after = await openAndClose(PANES);
  const more = Object.entries(after).map(([name, count]) => [name, count - (before[name] ?? 0)]);
  return {
    name: `left behind by ${PANES} shells that were opened and closed`,
    ratio: more.reduce((sum, [, count]) => sum + Math.max(0, Number(count)), 0),
    limit: 0,
    detail: more.map(([name, count]) => `${count} ${name}`).join(', '),
  };
}

/** The shells of a project as the workspace tiles them, against bare emulators in the same places. */
export async function measure(): Promise<Measurement[]> {
  return [
    ...(await withPage(PAGE, compareFrames, STYLE)),
    await withPage(PAGE, countRemains, STYLE),
  ];
}
