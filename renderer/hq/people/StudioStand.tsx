/*
 * Shows a look as a turnable figure: one effect loads the turntable code and builds it in `host`,
 * the other shows the look once it is there and after each change.
 */
import type { AgentAppearance } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import type { createTurntable } from '../office/people/turntable';

type Turntable = ReturnType<typeof createTurntable>;

/** The figure of a look, to be seen from all sides. */
export function StudioStand({ appearance }: { appearance: AgentAppearance }) {
  const host = useRef<HTMLDivElement>(null);
  const [turntable, setTurntable] = useState<Turntable>();
  // A string compares by content, so an equal look in a new object does not build the figure
  // again.
  const name = JSON.stringify(appearance);

  useEffect(() => {
    const visit = new AbortController();
    let made: Turntable | undefined;
    import('../office/people/turntable')
      .then(({ createTurntable }) => {
        // The import may finish after unmounting; nothing is then made that cleanup could no
        // longer dispose of.
        if (visit.signal.aborted || !host.current) return;
        made = createTurntable(host.current);
        setTurntable(made);
      })
      .catch((error) => console.warn('[hq] the figure could not be shown', error));
    return () => {
      visit.abort();
      made?.dispose();
    };
  }, []);

  useEffect(() => {
    turntable
      ?.show(JSON.parse(name))
      .catch((error) => console.warn('[hq] the figure could not be built', error));
  }, [turntable, name]);

  return (
    <>
      <div ref={host} className="studio-stand" aria-hidden="true" />
      <p className="faint">Drag to turn · double-click to face front</p>
    </>
  );
}
