import { expect, test } from 'vitest';
import { startAssistantHost } from '../test/assistantHost';
import { startTestHost } from '../test/testHost';

const words = ({ messages }: { messages: readonly { role: string; content: string }[] }) =>
  messages.map(({ role, content }) => [role, content]);

test('the conversation outlives the service, and the model is told of it', async () => {
  const first = await startAssistantHost(() => ({ text: 'Twelve beans.' }));
  expect(words(await first.ask('How many beans?'))).toEqual([
    ['user', 'How many beans?'],
    ['assistant', 'Twelve beans.'],
  ]);
  first.stop();
  first.model.close();

  const next = await startAssistantHost(() => ({ text: 'Yes.' }), { stateDir: first.stateDir });
  expect(words(await next.ask('Are you sure?'))).toHaveLength(4);
  expect(next.asked()).toMatch(/How many beans.*Twelve beans.*Are you sure/);
});

test('without a model, the answer says what to do and where', async () => {
  const host = startTestHost();
  await host.invoke('assistant:ask', 'Hello?');
  await expect
    .poll(() => host.heard)
    .toContainEqual({
      channel: 'assistant:chatEvent',
      args: [{ kind: 'error', message: expect.stringContaining('Settings › Providers') }],
    });
});
