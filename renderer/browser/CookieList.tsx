/*
 * Shows the cookies of the open site and lets the user clear its data. The list is fetched once on
 * mounting and is not refreshed; until an answer arrives, or if none does, it reads as empty and
 * the clear button stays disabled.
 */
import type { BrowserCookieRow, CookieListing } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { useWindowKeys } from '../app/pageKeys';

/**
 * An undefined end is filtered out of the row, so a cookie without a known date shows no end at
 * all.
 */
const endOf = ({ session, expires }: BrowserCookieRow) => {
  if (session) return 'session';
  return expires === null ? undefined : new Date(expires).toLocaleDateString();
};

/** The cookies of the open site, as they were when the list was opened. */
export function CookieList({ onClose }: { onClose: () => void }) {
  const [listing, setListing] = useState<CookieListing>();
  useEffect(() => {
    // Aborting does not cancel the request, it only marks the list as closed so that a late answer
    // is ignored.
    const visit = new AbortController();
    bridge.browser?.cookies?.().then(
      (answer) => !visit.signal.aborted && answer.ok && setListing(answer),
      () => undefined, // The list stays empty.
    );
    return () => visit.abort();
  }, []);

  useWindowKeys(({ key, target }) => {
    // Escape pressed outside the browser panel belongs to other parts of the window.
    if (key === 'Escape' && target instanceof Element && target.closest('.browser-panel'))
      onClose();
  });

  function clear() {
    // The list closes without waiting for the result, and opening it again fetches what is left.
    bridge.browser?.clearData?.().catch(() => undefined);
    onClose();
  }
  return (
    <div className="browser-cookies" role="dialog" aria-label="Cookies">
      <header>
        <span className="cut">{listing?.host || 'No page'}</span>
        <Button small disabled={!listing} onClick={clear}>
          Clear site data
        </Button>
      </header>
      {listing?.cookies.length ? (
        <ul>
          {listing.cookies.map((cookie) => (
            <li key={`${cookie.name} ${cookie.domain} ${cookie.path}`}>
              <span className="code">{cookie.name}</span>
              <span className="soft">
                {[
                  cookie.domain,
                  cookie.httpOnly && 'httpOnly',
                  cookie.secure && 'secure',
                  endOf(cookie),
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </span>
            </li>
          ))}
        </ul>
      ) : (
        <p className="soft">No cookies for this site.</p>
      )}
    </div>
  );
}
