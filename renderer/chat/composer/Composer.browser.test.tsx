import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { clearChatDraft } from '../runtime/chatDrafts';
import { createTestChat, MODELS, SESSION, TestThread } from './testChat';

beforeEach(() => {
  clearChatDraft(SESSION.id);
  installFakeBridge({ 'providers.listConnectedModels': MODELS });
});

test('the first text stores a new chat, and Enter sends it', async () => {
  const { chat, calls } = createTestChat();
  const screen = await render(<TestThread chat={chat} stored={false} />);
  const field = screen.getByRole('textbox', { name: 'Message' });
  await expect.element(field).toBeEnabled();
  await userEvent.click(field);
  await userEvent.keyboard('Water{Shift>}{Enter}{/Shift}the beans{Enter}');

  await expect.element(field).toHaveValue('');
  expect(calls).toMatchObject([['send', 'Water\nthe beans', { queue: true }]]);
});

test('while a turn runs, Enter queues the message and Control with Enter sends it at once', async () => {
  const { chat, calls } = createTestChat({ isBusy: true });
  const screen = await render(<TestThread chat={chat} />);
  await userEvent.click(screen.getByRole('textbox', { name: 'Message' }));
  await userEvent.keyboard('later{Enter}now{Control>}{Enter}{/Control}');
  await screen.getByRole('button', { name: 'Stop response' }).click();

  expect(calls).toMatchObject([
    ['send', 'later', { queue: true }],
    ['send', 'now', { queue: false }],
    ['cancel'],
  ]);
});
