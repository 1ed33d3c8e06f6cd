/*
 * Runs the Jira tools and the Jira client against servers on this machine. The first test scripts
 * the tool calls of the model and answers the proposals as a user would, checking the issue
 * between the steps to show that nothing changes before a yes. The second one points the account
 * at three unfit sites and checks both the messages and that no sign-in reaches a second server.
 */
import { createServer } from 'node:http';
import { updateSecrets } from '@brenvik/state';
import { expect, onTestFinished, test } from 'vitest';
import { startAssistantHost } from '../../test/assistantHost';
import { startJiraSite } from '../../test/jiraSite';
import { openJira } from './jiraSite';

const account = (jiraSite: string) => ({
  ...{ jiraSite, jiraEmail: 'ada@example.com', jiraApiToken: 'made-up' },
});
const never = new AbortController().signal;

test('the assistant plans with the assigned issues, and comments and moves only after a yes', async () => {
  const site = await startJiraSite({
    'SHOP-12': { summary: 'Beans wither', status: 'To Do' },
    'SHOP-9': { summary: 'Old', status: 'Done' },
  });
  onTestFinished(site.close);
  // The model's moves in order, one for each request that offers tools. The key and the state of
  // the last are in small letters on purpose: the proposal must still read "SHOP-12 → In
  // Progress".
  const calls = [
    { name: 'plan_today', input: {} },
    { name: 'comment_on_issue', input: { issue: 'SHOP-12', text: 'I water them.' } },
    { name: 'move_issue', input: { issue: 'shop-12', state: 'in progress' } },
  ];
  let next = 0;
  const host = await startAssistantHost((body) => {
    // A request without tools gets a plain answer and uses up no call, so the script keeps its
    // order.
    if (!(body.tools as unknown[])?.length) return { text: 'ok' };
    const call = calls[next++];
    return call ? { tools: [call] } : { text: 'Done.' };
  });
  updateSecrets((stored) => ({ ...stored, ...account(site.url) }), host.stateDir);

  const answer = host.ask('What is up today?');
  const proposal = async () => (await host.invoke('assistant:chatState')).pendingActions?.[0];
  await expect
    .poll(proposal)
    .toMatchObject({ summary: 'Comment on SHOP-12', task: 'I water them.' });
  expect(host.asked()).toMatch(/SHOP-12 Beans wither \(To Do, High, due 2027-01-04\)/);
  // SHOP-9 is done and so must be missing from the plan. The token must not reach the model in any
  // text.
  expect(host.asked()).not.toMatch(/SHOP-9|made-up/);
  expect(site.issue('SHOP-12')?.comments).toBeUndefined();

  await host.invoke('assistant:resolveAction', (await proposal())?.id ?? '', true);
  await expect.poll(proposal).toMatchObject({ task: 'SHOP-12 → In Progress' });
  // The comment was allowed and stands, while the move still waits for its answer and has changed
  // nothing.
  expect(site.issue('SHOP-12')).toMatchObject({ status: 'To Do', comments: ['I water them.'] });
  await host.invoke('assistant:resolveAction', (await proposal())?.id ?? '', false);
  // The turn ends after the second proposal is answered. Waiting for that end lets the last check
  // catch a move made in spite of the no.
  await answer;
  expect(site.issue('SHOP-12')?.status).toBe('To Do');
});

test('the token goes to the site of the user and nowhere else', async () => {
  const reached: unknown[] = [];
  // With a location the server redirects there; without one it notes the sign-in that it was sent
  // and answers with an empty object.
  const start = async (location?: string) => {
    const server = createServer(({ headers }, response) => {
      if (!location) reached.push(headers.authorization);
      response.writeHead(location ? 302 : 200, location ? { location } : {}).end('{}');
    });
    await new Promise<void>((done) => {
      server.listen(0, '127.0.0.1', done);
    });
    onTestFinished(() => void server.close());
    return `http://127.0.0.1:${(server.address() as { port: number }).port}`;
  };
  const elsewhere = await start();
  const moved = await start(`${elsewhere}/login`);
  const { stateDir } = await startAssistantHost([]);
  const jira = openJira(stateDir);
  const faults: unknown[] = [];
  for (const site of [moved, 'http://jira.example.com', 'no address at all']) {
    updateSecrets((stored) => ({ ...stored, ...account(site) }), stateDir);
    faults.push(await jira.assigned(never).catch(({ message }) => message));
  }
  expect(faults).toEqual([
    expect.stringContaining('leads to another address'),
    expect.stringContaining('must begin with "https://"'),
    expect.stringContaining('is not an address'),
  ]);
  expect(reached).toEqual([]);
});
