/*
 * Renders both hooks in a small component against a fake bridge, and reads their results from the
 * text on the page.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { useAssistantActivity, useAssistantStatus } from './useAssistantFacts';

function Facts({ projectPath }: { projectPath: string }) {
  const { items } = useAssistantActivity();
  const { terminals, branch } = useAssistantStatus(projectPath);
  return <p>{`${items.length} steps, ${terminals} terminals, ${branch}`}</p>;
}

test('the last steps of the assistant are kept, and another project is read at once', async () => {
  const { answer, callsOf, emit } = installFakeBridge({
    'assistant.status': { terminals: 2, branch: 'main' },
  });
  const page = await render(<Facts projectPath="/code/garden" />);
  // Ten more steps than are kept, so the count on the page must stop at 60.
  for (let step = 0; step < 70; step += 1) emit('assistant.onActivity', { step });
  await expect.element(page.getByText('60 steps, 2 terminals, main')).toBeVisible();

  // Set before the project changes, so that the reading for the new project is the one that fails.
  answer('assistant.status', () => Promise.reject(new Error('busy')));
  await page.rerender(<Facts projectPath="/code/harbour" />);
  await expect
    .poll(() => callsOf('assistant.status'))
    .toEqual([['/code/garden'], ['/code/harbour']]);
  // A failed reading leaves the last status in place, so the old numbers are still shown.
  await expect.element(page.getByText('60 steps, 2 terminals, main')).toBeVisible();
});
