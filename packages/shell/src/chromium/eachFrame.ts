import type { Pipe, Session } from './protocol';

/** Does something in a page now, and in each frame of another origin as it comes: the browser treats it as a page of its own. */
export async function eachFrame(
  pipe: Pipe,
  page: Session,
  install: (frame: Session) => Promise<unknown>,
): Promise<void> {
  page.on('Target.attachedToTarget', ({ sessionId }: { sessionId: string }) => {
    // The frame may be gone already.
    void eachFrame(pipe, pipe.session(sessionId), install).catch(() => {});
  });
  await Promise.all([
    install(page),
    page.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'iframe' }],
    }),
  ]);
}
