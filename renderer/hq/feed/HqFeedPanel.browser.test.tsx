/*
 * Runs the feed panel in a real browser, since the tests depend on layout, scrolling and focus. An
 * example company fills the store, `show` opens and renders the panel, and the tests then act
 * through events, answers of the fake or the keyboard and mouse. Positions are read only after
 * polling or after `settled`, because rows are measured once they are drawn.
 */
import { failure, type OfficeEvent } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { AuthProvider } from '../../account/AuthProvider';
import { WithFeed } from '../screen/FloorSides';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';

const panel = page.getByRole('region', { name: 'Chat and activity' });
const list = page.getByRole('log', { name: 'Chat and activity' });
const field = page.getByRole('combobox', { name: 'Message the team' });
/**
 * The box is 1000 by 640 pixels, and the sizes expected in the last test follow from it.
 */
const show = async () => {
  hqActions.openFeed();
  await render(
    <AuthProvider>
      <div style={{ display: 'flex', width: 1000, height: 640 }}>
        <WithFeed>
          <button type="button">The floor</button>
        </WithFeed>
      </div>
    </AuthProvider>,
  );
  await expect.element(list).toBeVisible();
};
const area = () => list.element() as HTMLElement;
/**
 * Zero when the list is scrolled to its end, and growing as the user scrolls up.
 */
const fromEnd = () => area().scrollHeight - area().clientHeight - area().scrollTop;
const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
/**
 * A row that is measured may move others, which takes another frame, so one frame is not enough to
 * compare positions.
 */
const settled = async () => {
  for (let count = 0; count < 5; count++) await frame();
};

// The panel keeps its size in the local storage, which would otherwise carry over into the next
// test.
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1100, 700);
});

test('a long history shows its end, draws what is in sight, and loads older events without a jump', async () => {
  const { fake, happen } = await startExampleCompany({ extraTickets: 3000 });
  await show();
  await expect.poll(fromEnd).toBeLessThan(2);
  // Thousands of rows exist, but only those in sight and a few around them may be in the document.
  expect(area().querySelectorAll('[data-index]').length).toBeLessThan(40);

  happen({ kind: 'room.opened', projectId: 'p', by: 'maya', name: 'News' });
  await expect.element(list.getByText('opened a room: News')).toBeInViewport();

  const { oldestSeq, origin } = getHqState();
  // The request stays open until the test calls `answer`, so the position can be noted before the
  // older events arrive.
  let answer = (_page: { events: readonly OfficeEvent[] }) => {};
  fake.answer('hq.eventsSince', () => new Promise((resolve) => (answer = resolve)));
  // Below the 80 pixels at which the list asks for older events, yet not at the very start.
  area().scrollTop = 70;
  await settled();
  const rows = () => [...area().querySelectorAll('[data-index]')];
  const topOf = (row?: Element) => Math.round(row?.getBoundingClientRect().top ?? Number.NaN);
  // The first row that starts below the upper edge of the list. Its text finds it again later, as
  // its element may be another one by then.
  const seen = rows().find((row) => topOf(row) > topOf(area()));
  const before = [seen?.textContent, topOf(seen)];
  // Bodies of 1 to 40 repetitions give rows of very different heights, so estimated heights alone
  // would not keep the place.
  answer({
    events: Array.from({ length: 500 }, (_, index) => ({
      ...{ kind: 'crew.message', runId: 'older', seq: index, ts: origin },
      message: {
        ...{ id: `older-${index}`, from: 'maya', to: 'all', kind: 'message', ts: origin },
        body: 'Older words. '.repeat(1 + (index % 40)),
      },
    })),
  });
  await expect.poll(() => getHqState().oldestSeq).toBeLessThan(oldestSeq);
  await settled();
  const same = rows().find((row) => row.textContent === before[0]);
  expect([same?.textContent, topOf(same)]).toEqual(before);
  // The rows added above have to show up in the scroll position, or the unmoved row would prove
  // nothing.
  expect(area().scrollTop).toBeGreaterThan(500);

  // The user is reading further up now, so a new event at the end must not pull the list down.
  happen({ kind: 'room.opened', projectId: 'p', by: 'maya', name: 'Later' });
  await settled();
  expect(topOf(rows().find((row) => row.textContent === before[0]))).toBe(before[1]);
});

test('a message goes to the first person whom it names, and stays when it did not arrive', async () => {
  const { fake } = await startExampleCompany();
  await show();
  await field.fill('@Deniz and @Maya, look at this');
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue('');
  expect(fake.callsOf('hq.chat')).toMatchObject([[{ to: 'deniz' }]]);
  await expect.element(list.getByText('@Deniz and @Maya, look at this')).toBeInViewport();

  fake.answer('hq.chat', failure('Nobody is there.'));
  await field.fill('Is anybody there?');
  await panel.getByRole('button', { name: 'Send' }).click();
  await expect.poll(() => getHqState().liveError).toBe('Nobody is there.');
  await expect.element(field).toHaveValue('Is anybody there?');
});

test('the tabs, a project and a search leave some of the rows', async () => {
  await startExampleCompany();
  await show();
  await panel.getByRole('tab', { name: 'Activity' }).click();
  await expect.element(field).not.toBeInTheDocument();
  await panel.getByLabelText('Search chat and activity').fill('no such words');
  await expect.element(list.getByText('Nothing matches.')).toBeVisible();
  // Escape has to empty the search, or no row of the project could appear below.
  await userEvent.keyboard('{Escape}');
  await panel.getByRole('combobox', { name: 'Project' }).selectOptions('harbour-board');
  await expect.element(list.getByText(/HB-16/).first()).toBeVisible();
  expect(list.element().textContent).not.toContain('TIDE-');
});

test('the panel moves to the side that the user chooses, and keeps its size there', async () => {
  await startExampleCompany();
  await show();
  const box = () => panel.element().getBoundingClientRect();
  expect([box().width, box().height]).toEqual([1000, 260]);
  await panel.getByRole('button', { name: 'Chat and activity settings' }).click();
  await page.getByRole('radio', { name: 'Left' }).click();
  await userEvent.keyboard('{Escape}');
  expect([box().left, box().width, box().height]).toEqual([0, 380, 640]);

  const grip = page.getByRole('separator', { name: 'Resize chat and activity' });
  grip.element().focus();
  await userEvent.keyboard('{End}');
  // End moves the splitter to its maximum, here 750 of 1000 pixels.
  expect(box().width).toBe(750);
  expect(localStorage.getItem('brenvik-hq-feed-width')).toBe('750');
  await expect.poll(fromEnd).toBeLessThan(2);
});
