/*
 * Runs the agent window in a real browser against an example company with a fake backend. The
 * tests start the company first, then render the window through a small wrapper that reads the
 * live store, so a change made by a click comes back as new props. Outcomes are checked in three
 * places: on the page, in the store's roster, and in the calls that the fake has recorded.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHq } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { AgentPane } from './AgentPane';

interface PaneProps {
  id: string;
  isOnTop?: boolean;
  tab?: string;
}
/**
 * Stands in for the window frame. It looks the agent up in the roster on each render, so the pane
 * disappears when the agent is no longer there. The fixed size gives the pane's scrolling parts a
 * height to work with.
 */
function Pane({ id, isOnTop = false, tab }: PaneProps) {
  const { company, roster, office } = useHq();
  const agent = roster.find((other) => other.id === id);
  return (
    <div style={{ display: 'flex', flexDirection: 'column', width: 440, height: 600 }}>
      {agent && (
        <AgentPane
          windowKey={`agent:${id}`}
          tabRequest={tab ? { tab, n: 1 } : undefined}
          {...{ agent, company, roster, office, isOnTop }}
        />
      )}
    </div>
  );
}

// Local storage outlives a test within the same browser page, so what one test leaves there must
// not reach the next.
beforeEach(() => localStorage.clear());

// The request for "terminal" opens the Activity tab with the terminal showing, which is why the
// log is expected before Steps is pressed.
test('an agent at work shows the step, the ticket and the log of the run', async () => {
  await startExampleCompany();
  const page = await render(<Pane id="kai" tab="terminal" />);
  const status = page.getByRole('region', { name: 'Status' });
  await expect.element(status).toHaveTextContent(/Editing.*tidebook.*src\/tides.ts.*TIDE-42.2/);
  await expect.element(page.getByText('The stored table shows at once.')).toBeVisible();
  await page.getByRole('radio', { name: 'Steps' }).click();
  await expect.element(page.getByText('Working on: TIDE-42.2')).toBeVisible();
});

// The window is in front from the start, but on the Work tab. Being in front is not enough: the
// chat itself has to be showing before the talk may end.
test('an agent who has answered goes back once the answer was seen, and not before', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Pane id="maya" isOnTop tab="work" />);
  await expect.element(page.getByText('Answered you — waiting for your OK')).toBeVisible();
  // That something does not happen can only be shown by waiting. A shorter pause could pass even
  // if the talk were ended with a delay from the wrong tab.
  await new Promise((done) => setTimeout(done, 1700));
  expect(fake.callsOf('hq.endChat')).toEqual([]);
  await page.getByRole('tab', { name: /Chat/ }).click();
  await expect.element(page.getByText(/^Maya is waiting for you/)).toBeVisible();
  await vi.waitFor(() => expect(fake.callsOf('hq.endChat')).toEqual([['maya']]));
});

// No tab is asked for, so the pane opens on the chat, where the message field is present.
test('what is typed anywhere goes to the agent whose window is in front', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Pane id="lena" isOnTop />);
  const field = page.getByRole('combobox', { name: 'Message Lena' });
  await expect.element(field).toHaveFocus();
  // Without the blur the keys would land in the field anyway, and the test would prove nothing
  // about typing elsewhere.
  (field.element() as HTMLElement).blur();
  await userEvent.keyboard('Hello');
  await expect.element(field).toHaveValue('Hello');
  await page.getByRole('button', { name: 'Send' }).click();
  expect(fake.callsOf('hq.chat')).toEqual([[{ to: 'lena', body: 'Hello' }]]);
  await expect.element(field).toHaveValue('');
});

// Typing is caught for the whole window, so the space bar needs its own check: on a focused tab it
// has to press that tab and not start a message.
test('the space bar presses a button of the window and writes no message', async () => {
  await startExampleCompany();
  const page = await render(<Pane id="lena" isOnTop />);
  const field = page.getByRole('combobox', { name: 'Message Lena' });
  await expect.element(field).toHaveFocus();
  (page.getByRole('tab', { name: 'Profile' }).element() as HTMLElement).focus();
  await userEvent.keyboard(' ');
  await expect.element(page.getByText('Works on')).toBeVisible();
});

// Kai starts without a skills list of his own and so follows his role. The first toggle departs
// from the role's skills and Save writes a list; the second toggle restores the role's set, and
// Save then leaves the list out again.
test('changed skills wait for Save, and those of the role are saved as no list at all', async () => {
  await startExampleCompany();
  const page = await render(<Pane id="kai" tab="profile" />);
  const skills = () => getHqState().roster.find(({ id }) => id === 'kai')?.skills;
  const toggle = page.getByRole('switch', { name: /^React Native/ });
  await page.getByRole('button', { name: /^Skills/ }).click();
  await toggle.click();
  // The switch has changed the draft, while the roster must still hold what it held before.
  expect(skills()).toBeUndefined();
  await page.getByRole('button', { name: 'Save' }).click();
  expect(skills()).not.toContain('react-native');
  await expect.element(page.getByText('Unsaved changes')).not.toBeInTheDocument();

  await toggle.click();
  await page.getByRole('button', { name: 'Save' }).click();
  // Undefined, and not a list equal to the role's, is what keeps the agent following the role.
  await expect.poll(skills).toBeUndefined();
});

// The move is made without pressing Save, unlike the skills. The removal is different again: the
// first press merely asks, and the fake must not have been called by then.
test('an agent moves to another project at once, and leaves the company after two presses', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Pane id="kai" tab="profile" />);
  await page.getByRole('combobox', { name: /^Where Kai works/ }).click();
  await page.getByRole('option', { name: /harbour-board/ }).click();
  await expect.element(page.getByText(/^Waits in harbour-board's room/)).toBeVisible();

  await page.getByRole('button', { name: /^More/ }).click();
  await page.getByRole('button', { name: 'Remove Kai…' }).click();
  // The focus sits on the harmless answer, so pressing Enter straight after the question keeps the
  // agent.
  await expect.element(page.getByRole('button', { name: 'Keep' })).toHaveFocus();
  expect(fake.callsOf('hq.deleteAgent')).toEqual([]);
  await page.getByRole('button', { name: 'Remove', exact: true }).click();
  await vi.waitFor(() => expect(fake.callsOf('hq.deleteAgent')).toEqual([['kai']]));
});

// The text is emptied while one lesson is left, so the entry has to survive. Forgetting the lesson
// afterwards leaves an empty text and an empty list, with updatedAt still 1.
test('an emptied map stays while there are lessons beside it', async () => {
  const map = { text: 'src/tides.ts: the table', updatedAt: 1, lessons: ['Empty the cache.'] };
  await startExampleCompany();
  const kai = getHqState().roster.find(({ id }) => id === 'kai')!;
  const [grant] = getHqState().company.grants;
  const maps = { [grant!.projectId]: map };
  hqActions.updateAgent({ ...kai, maps });
  const page = await render(<Pane id="kai" tab="profile" />);
  const field = page.getByRole('textbox', { name: `Map of ${grant!.name}` });
  await field.fill('');
  // The edit is finished by leaving the field; there is no Save press in this test.
  (field.element() as HTMLElement).blur();
  await expect.element(page.getByText(/no map yet/)).toBeVisible();
  await page.getByRole('button', { name: 'Forget: Empty the cache.' }).click();
  const saved = () => getHqState().roster.find(({ id }) => id === 'kai')?.maps;
  expect(saved()).toEqual({ [grant!.projectId]: { ...map, text: '', lessons: [] } });
});
