import { beforeAll, expect, test, vi } from 'vitest';
import { settled, startFakeChat } from '../testing/fakeChat';
import { chatDraft } from './chatDrafts';

beforeAll(() => {
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 1));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

const streaming = { kind: 'status', stage: 'streaming' } as const;
const text = (piece: string) => ({ kind: 'text', text: piece }) as const;

test('a message is sent with the thread, and its reply streams in once per frame', async () => {
  const chat = startFakeChat();
  const first = chat.chat.send('Hello');
  await settled();
  chat.turns[0]?.tell(streaming, text('Good '), text('day'));
  await chat.turns[0]?.end();
  expect(await first).toBe('completed');

  let renders = 0;
  void chat.chat.send('And now?', { contextPaths: [' notes.md ', 'notes.md'] });
  await settled();
  chat.chat.state.subscribe(() => {
    renders += 1;
  });
  const [before] = chat.state.messages;
  const [, turn] = chat.turns;
  turn?.tell(streaming);
  renders = 0;
  for (let piece = 0; piece < 500; piece++) turn?.tell(text('la '));
  expect(renders).toBe(0);
  await settled();
  expect(renders).toBe(1);
  expect(chat.state.messages[0]).toBe(before);
  expect(chat.state).toMatchObject({ stage: 'streaming', isBusy: true, canRetry: false });
  expect(chat.lines[3]).toBe(`assistant: ${'la '.repeat(500)}`);
  expect(turn?.request.messages.map(({ content }) => content)).toEqual([
    'Hello',
    'Good day',
    'And now?\n\nSelected files from the active worktree (read these before responding):\n- @notes.md',
  ]);
  await turn?.end();
  expect(chat.state).toMatchObject({ stage: 'idle', isBusy: false, canRetry: true });
  expect(chatDraft(chat.sessionId).snapshot().text).toBe('');
});
