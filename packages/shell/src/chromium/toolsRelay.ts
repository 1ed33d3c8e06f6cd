import type { WebSocket } from 'ws';
import type { Pipe, Session } from './protocol';

interface Command {
  readonly id: number;
  readonly method: string;
  readonly params?: Readonly<Record<string, unknown>>;
  readonly sessionId?: string;
}

/** The tools wait for as long as it takes, for example for a script that stands at a breakpoint. */
const NO_DEADLINE_MS = 2 ** 31 - 1;

/** Connects the browser's tools for developers with a page. They speak of it without a session, and of its frames with one. */
export async function relayTools(
  pipe: Pipe,
  targetId: string,
  socket: WebSocket,
  reload: () => void,
): Promise<void> {
  const early: string[] = [];
  let take = (text: string): void => void early.push(text);
  socket.on('message', (data) => take(String(data)));

  const { sessionId } = await pipe.browser.send<{ sessionId: string }>('Target.attachToTarget', {
    ...{ targetId, flatten: true },
  });
  const page = pipe.session(sessionId);
  const hear = (session: Session, id?: string) =>
    session.onAny((method, params) => {
      if (method === 'Target.attachedToTarget') {
        const child = (params as { sessionId: string }).sessionId;
        hear(pipe.session(child), child);
      }
      socket.send(JSON.stringify({ method, params, sessionId: id }));
    });
  hear(page);

  take = (text) => {
    const { id, method, params, sessionId: child } = JSON.parse(text) as Command;
    const answer = (rest: object) => socket.send(JSON.stringify({ id, sessionId: child, ...rest }));
    if (method === 'Page.reload') {
      // It would reload the whole window.
      reload();
      answer({ result: {} });
      return;
    }
    const session = child ? pipe.session(child) : page;
    session.send(method, params, NO_DEADLINE_MS).then(
      (result) => answer({ result }),
      ({ message }: Error) => answer({ error: { code: -32000, message } }),
    );
  };
  for (const text of early.splice(0)) take(text);
  socket.on('error', () => socket.terminate());
  socket.on('close', () => {
    void pipe.browser.send('Target.detachFromTarget', { sessionId }).catch(() => undefined);
  });
}
