/*
 * Runs the project pane in a real browser against the example company, with a fake that answers
 * the calls and records them. The tests click and type as a user would, then check the store, the
 * page and the recorded calls.
 */
import { failure } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { getHqState } from '../store/hqState';
import { useHq } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { TIDEBOOK } from '../testing/exampleLog';
import { ProjectPane } from './ProjectPane';

/**
 * Reading from the store makes the pane render again after each action, as it does in the app. It
 * shows nothing until the example company has the project.
 */
function Project() {
  const { company, roster, office } = useHq();
  const grant = company.grants.find(({ projectId }) => projectId === TIDEBOOK);
  return grant && <ProjectPane windowKey="project" {...{ grant, roster, office }} />;
}
const button = (name: string | RegExp) => page.getByRole('button', { name });

// Kept drafts or tabs from one test must not show up in the next.
beforeEach(() => localStorage.clear());

test('work goes to the team, or to someone of the lounge, and a refused text stays', async () => {
  const { fake } = await startExampleCompany({
    answers: { 'hq.dispatch': failure('No money left.') },
  });
  await render(<Project />);
  await button('Taro').click();
  const task = page.getByRole('textbox', { name: 'What should Taro do in tidebook?' });
  await task.fill('Speed up the build');
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  // Waiting for the error proves that the refusal has arrived. Without it, the next check could
  // pass simply because the text had not been cleared yet.
  await expect.poll(() => getHqState().liveError).toBe('No money left.');
  await expect.element(task).toHaveValue('Speed up the build');

  // The button still says "Send", since the refusal kept Taro chosen along with the text.
  fake.answer('hq.dispatch', { success: true });
  await button('Send').click();
  // The question is about the team again, which shows that success cleared the choice as well as
  // the text.
  const forTeam = page.getByRole('textbox', { name: "What should tidebook's team do?" });
  await expect.element(forTeam).toHaveValue('');
  await expect.element(button('Open ticket')).toHaveAttribute('aria-disabled', 'true');
  // The refused call was recorded too, so the last one is checked.
  expect(fake.callsOf('hq.dispatch').at(-1)).toEqual([
    { by: 'user', agent: 'taro', project: TIDEBOOK, task: 'Speed up the build' },
  ]);
});

test('the tiles lead to the limit and to the board, and the team to its people', async () => {
  await startExampleCompany();
  await render(<Project />);
  // A pattern is needed because the tile's name also holds its figures.
  await button(/^Spent today/).click();
  expect(getHqState().grantDialog).toEqual({ projectId: TIDEBOOK, focus: 'budget' });
  await button(/^Tickets in flight/).click();
  expect(getHqState()).toMatchObject({ stage: 'board', boardAsk: { project: TIDEBOOK } });

  await page.getByRole('tab', { name: 'Team' }).click();
  await expect.element(page.getByRole('table', { name: 'Team health' })).toHaveTextContent('Arda');
  await button(/^Maya/).click();
  expect(getHqState().selectedAgent).toBe('maya');
});
