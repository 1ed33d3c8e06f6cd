/*
 * Runs the team channel in a real browser against the example company, and checks whom a message
 * is addressed to and what a ticket made from a message starts with. One test reads the calls that
 * reached the fake host, the other the state of the store.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { getHqState } from '../store/hqState';
import { useHq } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { TeamChannel } from './TeamChannel';

/**
 * Reads the store through useHq, so that the channel gets its props from there, and gives it a
 * fixed size to scroll in.
 */
function Channel() {
  const { roster, office, company } = useHq();
  return (
    <div style={{ display: 'flex', flexDirection: 'column', width: 440, height: 500 }}>
      <TeamChannel isOnTop roster={roster} messages={office.messages} grants={company.grants} />
    </div>
  );
}

test('a message goes to the first person that it names, else to everyone', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Channel />);
  const field = page.getByRole('combobox', { name: 'Message the team' });
  for (const text of ['The storm is on Friday.', 'Can @Deniz and @Kai look?']) {
    await field.fill(text);
    await page.getByRole('button', { name: 'Send' }).click();
    // The next text is filled in only after the field has been emptied.
    await expect.element(field).toHaveValue('');
  }
  expect(fake.callsOf('hq.chat').map(([message]) => (message as { to: string }).to)).toEqual([
    'all',
    'deniz',
  ]);
});

test('what the user said about a project can become a ticket', async () => {
  const { happen } = await startExampleCompany();
  // The project has to come from the company's grants, because openTicket does nothing for a
  // project without one.
  const [grant] = getHqState().company.grants;
  happen({
    kind: 'crew.message',
    message: {
      id: 'storm',
      from: 'user',
      to: 'all',
      kind: 'message',
      crewRunId: `crew-${grant?.projectId}`,
      body: '@Kai show the storm in red\nAlso on the phone.',
    },
  });
  const page = await render(<Channel />);
  await page.getByRole('button', { name: 'Make it a ticket' }).click();
  // The title loses the mention and the second line, while the description keeps the whole text.
  expect(getHqState().ticketDialog).toEqual({
    projectId: grant?.projectId,
    title: 'show the storm in red',
    description: '@Kai show the storm in red\nAlso on the phone.',
  });
});
