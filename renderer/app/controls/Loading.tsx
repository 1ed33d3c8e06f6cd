import type { ReactNode } from 'react';

/** The first reading, in one line: "Loading changes…". What takes under 200 ms never shows it. */
export const Loading = ({ children }: { children: ReactNode }) => (
  <p className="empty loading" role="status">
    {children}
  </p>
);
