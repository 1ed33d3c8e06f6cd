import type { AgentAppearance } from '@brenvik/shared-types';
import { type CSSProperties, useEffect, useState } from 'react';
import { initials } from '../store/labels';
import { hasFigures } from './hasFigures';
import { LookSketch } from './LookSketch';
import './AgentPortrait.css';

interface AgentPortraitProps {
  /** From `figureLook(agent)`, which completes the look of an agent. */
  appearance: AgentAppearance;
  /** The agent's name. Their initials come from it. */
  alt: string;
  /** The agent's colour, behind the picture. Without one there is no ground. */
  hue?: number;
}

/** A face in a list or a profile, 34 px wide unless `--portrait` says otherwise. */
export function AgentPortrait({ appearance, alt, hue }: AgentPortraitProps) {
  const portrait = usePortrait(appearance);
  const sketch = hue === undefined ? <LookSketch look={appearance} /> : initials(alt);
  return (
    <span
      className={hue === undefined ? 'agent-portrait' : 'agent-portrait avatar'}
      style={{ '--hue': hue } as CSSProperties}
      {...(alt ? { role: 'img', 'aria-label': alt } : { 'aria-hidden': true })}
    >
      {portrait === 'none' ? sketch : portrait && <img src={portrait} alt="" draggable={false} />}
    </span>
  );
}

/** The address of a look's picture, which is being drawn at first. There is none on a machine without 3D. */
function usePortrait(look: AgentAppearance): string | 'none' | undefined {
  const name = JSON.stringify(look);
  const [drawn, setDrawn] = useState<{ readonly name: string; readonly picture: string }>();

  useEffect(() => {
    if (!hasFigures()) return;
    const visit = new AbortController();
    // The 3D library is loaded with the first figure.
    import('../office/people/portraits')
      .then(({ renderPortrait }) => renderPortrait(JSON.parse(name)))
      .catch((error) => {
        console.warn('[hq] a portrait could not be drawn', error);
        return 'none';
      })
      .then((picture) => {
        if (!visit.signal.aborted) setDrawn({ name, picture });
      });
    return () => visit.abort();
  }, [name]);

  if (!hasFigures()) return 'none';
  return drawn?.name === name ? drawn.picture : undefined;
}
