import { type CSSProperties, useState } from 'react';
import { classes } from './classes';
import { initialsOf } from './initials';

interface AvatarProps {
  name: string;
  /** The person's hue, 0 to 360. Whoever has none is the user of this computer. */
  hue?: number;
  picture?: string;
  large?: boolean;
  /** No name stands beside it, so the avatar says it. */
  alone?: boolean;
}

export function Avatar({ name, hue, picture, large, alone }: AvatarProps) {
  const isUser = hue === undefined;
  const [isPictureLost, setPictureLost] = useState(false);
  return (
    <span
      className={classes('avatar', isUser && 'avatar-user', large && 'avatar-large')}
      style={{ '--hue': hue } as CSSProperties}
      title={alone ? name : undefined}
      {...(alone ? { role: 'img', 'aria-label': name } : { 'aria-hidden': true })}
    >
      {picture && !isPictureLost ? (
        <img
          src={picture}
          alt=""
          referrerPolicy="no-referrer"
          onError={() => setPictureLost(true)}
        />
      ) : isUser ? (
        initialsOf(name).slice(0, 1)
      ) : (
        initialsOf(name)
      )}
    </span>
  );
}
