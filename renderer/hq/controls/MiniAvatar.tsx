import type { StaffAgent } from '@brenvik/shared-types';
import type { CSSProperties } from 'react';
import { classes } from '../../app/controls/classes';
import { initials } from '../store/labels';
import './MiniAvatar.css';

interface MiniAvatarProps {
  /** Without an agent, it is the user. */
  agent?: Pick<StaffAgent, 'name' | 'hue'>;
  size?: 'sm' | 'md';
  /** No name stands beside it, so the avatar says it. */
  alone?: boolean;
}

export const MiniAvatar = ({ agent, size = 'md', alone }: MiniAvatarProps) => (
  <span
    className={classes('avatar', size === 'md' && 'avatar-large', !agent && 'mini-avatar-you')}
    style={{ '--hue': agent?.hue } as CSSProperties}
    title={alone ? (agent?.name ?? 'You') : undefined}
    {...(alone ? { role: 'img', 'aria-label': agent?.name ?? 'You' } : { 'aria-hidden': true })}
  >
    {agent ? initials(agent.name) : 'You'}
  </span>
);
