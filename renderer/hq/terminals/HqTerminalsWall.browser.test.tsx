/*
 * Runs the terminals wall in a real browser against an example company whose host is a fake. Each
 * test calls show first, which prepares the store, opens the wanted terminals and waits for the
 * wall. Events are then fed in through the fake or through happen, and the tests check what is on
 * the screen, what was sent to the host and, in places, the store itself. The locators at the top
 * look things up by role and accessible name, so a changed label breaks them.
 */
import { failure } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { WithTerminals } from '../screen/FloorSides';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';

const wall = page.getByRole('complementary', { name: 'Terminals' });
const tile = (name: string) => wall.getByRole('group', { name: `${name}'s terminal` });
const button = (name: string | RegExp) => wall.getByRole('button', { name });
const field = (name: string) => wall.getByRole('textbox', { name: `Message ${name}` });

/**
 * The store is set up before the render, so the wall already finds its open terminals when it
 * mounts. The wall is toggled, not set, which relies on it being closed in a fresh company. The
 * "Elsewhere" field gives the tests a place outside the wall that can take the focus.
 */
async function show(...open: string[]) {
  const company = await startExampleCompany();
  hqActions.setStage('floor');
  hqActions.toggleTerminals();
  for (const id of open) hqActions.openTerminal(id);
  await render(
    <div style={{ display: 'flex', height: 700 }}>
      <WithTerminals isSetUp>
        <div className="hq-stage">
          <input aria-label="Elsewhere" />
        </div>
      </WithTerminals>
    </div>,
  );
  await expect.element(wall).toBeVisible();
  return company;
}
/**
 * The given fields are spread last, so they add to the basic event or replace parts of it.
 */
const view = (agentId: string, fields: object) => ({
  ...{ kind: 'run.view', agentId, runId: 'r1', seq: 1, ts: Date.now() },
  ...fields,
});

beforeEach(async () => {
  // What is kept in localStorage outlives a test, and a remembered choice would change what the
  // next one sees.
  localStorage.clear();
  await page.viewport(1400, 800);
});

test('the first line of a run opens a terminal, and one that was closed stays closed', async () => {
  const { fake } = await show();
  // Both calls name run r1, so the second is more of the run whose terminal has been closed by
  // then.
  const says = (text: string) =>
    fake.emit('hq.onView', [
      {
        ...{ kind: 'run.log', agentId: 'taro', runId: 'r1', seq: 1, ts: Date.now() },
        line: { k: 'start', text },
      },
    ]);
  says('A first look');
  await expect.element(tile('Taro').getByText('A first look')).toBeVisible();
  await expect.element(tile('Taro').getByText('Replying')).toBeVisible();
  await button("Close Taro's terminal").click();
  says('A second look');
  await expect.element(wall.getByText(/^No terminals yet/)).toBeVisible();
});

test('what is typed after a press on a terminal goes to its agent, and not what is typed elsewhere', async () => {
  const { fake } = await show('taro', 'selin');
  // The press lands on the log and not on the field. The tile moves the focus to its field on
  // mouse up, as nothing was selected.
  await tile('Taro').getByRole('region').click();
  await expect.element(field('Taro')).toHaveFocus();
  // Leaves the focus on the body. No other element receives it, so the wall still regards Taro's
  // tile as the focused one, and the first key brings the field back.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('How far are you?{Enter}');
  await expect.element(field('Taro')).toHaveValue('');
  expect(fake.callsOf('hq.chat')).toMatchObject([[{ to: 'taro', body: 'How far are you?' }]]);

  // From here on the host refuses the message. The text must then stay in the field, so that the
  // user can send it again.
  fake.answer('hq.chat', failure('Taro has gone.'));
  await userEvent.keyboard('Hello{Enter}');
  await expect.poll(() => getHqState().liveError).toBe('Taro has gone.');
  await expect.element(field('Taro')).toHaveValue('Hello');

  const elsewhere = page.getByRole('textbox', { name: 'Elsewhere' });
  // This press lies outside the wall and ends the tile's focus, so the keys stay where they are
  // typed.
  await elsewhere.click();
  await userEvent.keyboard('tides');
  await expect.element(elsewhere).toHaveValue('tides');
});

test('only the terminals of those at work are shown when the user wants that, and one can fill the wall', async () => {
  const { happen } = await show('taro', 'selin');
  await button('Terminal settings').click();
  await page.getByRole('radio', { name: 'Only working' }).click();
  await userEvent.keyboard('{Escape}');
  // Two terminals are open and nobody is live, so none is shown and 2 - 0 = 2 are waiting.
  await expect
    .element(wall.getByText('Nobody is working right now — 2 terminals waiting.'))
    .toBeVisible();
  const at = { agentId: 'taro', runId: 'r9' } as const;
  happen(
    { kind: 'run.started', ...at, reason: 'T-1', model: { provider: 'local', model: 'm1' } },
    { kind: 'run.phase', ...at, phase: 'reading' },
  );
  await expect.element(tile('Taro').getByText('Reading')).toBeVisible();
  await expect.element(tile('Selin')).not.toBeInTheDocument();
  // Ends Taro's work. The wall is empty again, and only then does it offer "Show all".
  happen({ kind: 'run.phase', ...at, phase: 'done' });
  await button('Show all').click();
  await button("Fill the wall with Selin's terminal").click();
  await expect.element(tile('Taro')).not.toBeInTheDocument();
  await button('Back to all terminals').click();
  await expect.element(tile('Taro')).toBeVisible();
});

test('a terminal is added by keyboard alone, by name, role or skill', async () => {
  await show();
  // The exact name is needed, since "Terminal settings" contains the word as well.
  wall.getByRole('button', { name: 'Terminal', exact: true }).element().focus();
  await userEvent.keyboard('{Enter}');
  const search = page.getByRole('combobox', { name: 'Search people' });
  await expect.element(search).toHaveFocus();
  const labels = () =>
    page
      .getByRole('option')
      .elements()
      .map((option) => option.querySelector('.row-title')?.textContent);
  // Neither this query nor the next occurs in the titles it finds, so the search must look at more
  // than the title.
  await search.fill('shell');
  expect(labels()).toEqual(['tidebook', 'harbour-board']);
  await search.fill('assistant');
  expect(labels()).toEqual(['Selin']);
  await search.fill('');
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(tile('Maya')).toBeVisible();
  await expect.element(search).not.toBeInTheDocument();
});

test('the browser of an agent is shown live, large on a press, and until it ends', async () => {
  const { fake } = await show('taro');
  // Valid Base64 but no JPEG. The tile needs only a frame that is not empty to show the figure.
  const frame = btoa('no picture');
  fake.emit('hq.onView', [view('taro', { frame, url: 'http://localhost:4000/notes?x=1' })]);
  const figure = page.getByRole('figure', { name: "Taro's browser, live" });
  await expect.element(figure.getByText('localhost:4000/notes')).toBeVisible();
  await wall.getByTitle('Watch it large').click();
  await expect.element(figure.getByText('is trying the app')).toBeVisible();
  // Opens a window below the large view. Escape must close the large view alone, so one widget has
  // to remain afterwards.
  hqActions.selectAgent('taro');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('is trying the app')).not.toBeInTheDocument();
  expect(getHqState().widgets).toHaveLength(1);
  hqActions.watchBrowser('taro');
  // The large view is open again here, so the end of the browser has to remove both it and the
  // small figure.
  fake.emit('hq.onView', [view('taro', { ended: true })]);
  await expect.element(figure).not.toBeInTheDocument();
});
