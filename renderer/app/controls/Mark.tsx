import type { ComponentProps } from 'react';

/** The mark: a bay with two lights at its mouth, a boat inside, and the lamp. */
export function Mark({
  size = 22,
  label,
  ...rest
}: ComponentProps<'svg'> & { size?: number; label?: string }) {
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      role={label && 'img'}
      aria-label={label}
      aria-hidden={!label}
      {...rest}
    >
      <path
        d="M20.7 11.24A8.73 8.73 0 1 1 12.76 3.3"
        fill="none"
        stroke="currentColor"
        strokeWidth="1.5"
        strokeLinecap="round"
      />
      <circle cx="20.7" cy="11.24" r="1.9" fill="currentColor" />
      <circle cx="12.76" cy="3.3" r="1.9" fill="currentColor" />
      <circle cx="5.83" cy="18.17" r="1.9" fill="currentColor" />
      <circle cx="12" cy="12" r="3.3" fill="var(--lamp)" />
    </svg>
  );
}
