import type { AgentAppearance } from '@brenvik/shared-types';
import type { CSSProperties } from 'react';
import { initials } from '../store/labels';
import { LookSketch } from './LookSketch';
import './AgentPortrait.css';

interface AgentPortraitProps {
  /** From `figureLook(agent)`, which completes the look of an agent. */
  appearance: AgentAppearance;
  /** The agent's name. Their initials come from it. */
  alt: string;
  /** The agent's colour. Without one the portrait shows the look itself. */
  hue?: number;
}

/** A face in a list or a profile, 34 px wide unless `--portrait` says otherwise. */
export const AgentPortrait = ({ appearance, alt, hue }: AgentPortraitProps) => (
  <span
    className={hue === undefined ? 'agent-portrait' : 'agent-portrait avatar'}
    style={{ '--hue': hue } as CSSProperties}
    {...(alt ? { role: 'img', 'aria-label': alt } : { 'aria-hidden': true })}
  >
    {hue === undefined ? <LookSketch look={appearance} /> : initials(alt)}
  </span>
);
