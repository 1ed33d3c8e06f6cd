import type { ReactNode } from 'react';
import { bridge } from '../../app/bridge';

/** Opens in the user's browser. */
export const ExternalLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <a
    href={href}
    target="_blank"
    rel="noreferrer"
    onClick={(event) => {
      // The web client already is in a browser.
      if (!bridge.shell?.openExternal) return;
      event.preventDefault();
      bridge.shell.openExternal(href).catch(() => {
        // The user sees that no page opens.
      });
    }}
  >
    {children}
  </a>
);
