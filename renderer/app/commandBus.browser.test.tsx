/*
 * Mounts components that own commands and checks who answers a dispatch, as owners decline, are
 * replaced and unmount. The return value tells whether anybody took the command, and `ran` tells
 * who.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import {
  type CommandHandlers,
  dispatchAppCommand,
  isCommandOwned,
  useCommandHandlers,
} from './commandBus';

function Owner({ handlers }: { handlers: CommandHandlers }) {
  useCommandHandlers(handlers);
  return null;
}

test('a command runs in the first component that owns it at that moment, and the sender learns of it', async () => {
  const ran: string[] = [];
  let isFree = true;
  const first: CommandHandlers = {
    // A getter is read anew at each dispatch, so this owner can turn the command down without a
    // render.
    get 'terminal.dictate'() {
      return isFree ? (arg: unknown) => ran.push(`first ${arg}`) : undefined;
    },
  };
  const screen = await render(
    <>
      <Owner handlers={first} />
      <Owner handlers={{ 'terminal.dictate': () => ran.push('second') }} />
    </>,
  );
  expect(dispatchAppCommand('terminal.dictate', 'now')).toBe(true);
  isFree = false;
  expect(dispatchAppCommand('terminal.dictate')).toBe(true);
  // `toString` is inherited by every handlers object, but only own entries count as handlers.
  expect(dispatchAppCommand('toString')).toBe(false);
  expect(ran).toEqual(['first now', 'second']);

  // The fragment gives way to a single `Owner`, so both earlier owners unmount and unsubscribe.
  await screen.rerender(<Owner handlers={{ 'view.chat': () => ran.push('chat') }} />);
  expect([dispatchAppCommand('terminal.dictate'), dispatchAppCommand('view.chat')]).toEqual([
    false,
    true,
  ]);
  expect([isCommandOwned('terminal.dictate'), isCommandOwned('view.chat')]).toEqual([false, true]);
  await screen.unmount();
  expect([dispatchAppCommand('view.chat'), isCommandOwned('view.chat')]).toEqual([false, false]);
});
