import { classes } from './classes';

/** Somebody thinks or writes. */
export const PendingDots = ({ label, className }: { label?: string; className?: string }) => (
  <span className={classes('pending-line', className)} role="status">
    <span className="pending" aria-hidden>
      <i />
      <i />
      <i />
    </span>
    {label}
  </span>
);
