import { classes } from './classes';

interface BadgeProps {
  count: number;
  /** The lamp's colour: so many answers are wanted. */
  waiting?: boolean;
}

/** Nothing at all for a count of nothing. */
export const Badge = ({ count, waiting }: BadgeProps) =>
  count > 0 ? (
    <span className={classes('badge', waiting && 'badge-you')}>
      {count > 99 ? '99+' : count}
      {waiting && <span className="spoken"> waiting for you</span>}
    </span>
  ) : null;
