import { classes } from './classes';
import { fileIconFor } from './fileIconFor';

/** The picture of a file name, 15 by 15, in the lead of its row. */
export function FileIcon({ name, className }: { name: string; className?: string }) {
  const { color, letters } = fileIconFor(name);
  return (
    <svg className={classes('file-icon', className)} viewBox="0 0 24 24" aria-hidden="true">
      <rect x="1" y="1" width="22" height="22" rx="5" fill={color} opacity="0.22" />
      <text
        x="12"
        y="16.5"
        textAnchor="middle"
        fill={color}
        fontSize={letters.length > 1 ? 11.5 : 14}
      >
        {letters}
      </text>
    </svg>
  );
}
