/*
 * Lists and clears what the site of the open page has stored. `listCookies` and `clearSiteData`
 * check the fence and answer in sentences through `reply`, while `cookieRows` returns data and
 * catches errors by itself. Each of them starts with `pageInView`, which throws while no page is
 * open.
 */
import type { BrowserReply, CookieListing } from '@brenvik/shared-types';
import { pageInView, reply, stayInside } from './runInPage';
import type { SiteCookie } from './sitePage';

/**
 * Limits the text of `listCookies`; `cookieRows` returns every cookie.
 */
const MOST_LISTED = 40;

function flagsOf(cookie: SiteCookie): string {
  const { httpOnly, secure, session, expires, sameSite } = cookie;
  // "2026-05-01T09:30"
  const end = expires === undefined ? '' : new Date(expires).toISOString().slice(0, 16);
  // A secure session cookie with "lax" gives "(secure, session, sameSite=lax)". `session` wins
  // over an expiry, and a cookie with neither gets no entry for its lifetime.
  const flags = [
    httpOnly && 'httpOnly',
    secure && 'secure',
    session ? 'session' : end && `expires ${end}`,
    sameSite && sameSite !== 'unspecified' && `sameSite=${sameSite}`,
  ].filter(Boolean);
  return flags.length > 0 ? `(${flags.join(', ')})` : '';
}

/** The cookies of the page's site without their values, for a model. */
export function listCookies(fenceId?: string): Promise<BrowserReply> {
  return reply(
    async () => {
      const page = pageInView();
      // Comes before the cookies are asked for, so that a page outside the fence is refused
      // without reading them.
      stayInside(fenceId);
      const { host } = new URL(page.address);
      const cookies = await page.cookies();
      if (cookies.length === 0) return `No cookies for ${host}.`;
      const rows = cookies.slice(0, MOST_LISTED).map((cookie) => {
        const { name, domain = '', path = '/' } = cookie;
        return `${name} — ${domain}${path} ${flagsOf(cookie)}`;
      });
      return [`Cookies for ${host} (values withheld):`, ...rows].join('\n');
    },
    (problem) => `Could not read cookies: ${problem}`,
  );
}

/** The same for the browser tab, which the user looks at. */
export async function cookieRows(): Promise<CookieListing> {
  try {
    const page = pageInView();
    const { host } = new URL(page.address);
    // The fields are picked one by one, so `sameSite` is not passed on. A missing expiry becomes
    // null.
    const cookies = (await page.cookies()).map(({ domain = '', path = '/', ...cookie }) => ({
      ...{ name: cookie.name, domain, path },
      ...{ secure: cookie.secure, httpOnly: cookie.httpOnly, session: cookie.session },
      expires: cookie.expires === undefined ? null : Math.round(cookie.expires),
    }));
    return { ok: true, host, cookies };
  } catch {
    // The tab says that there is nothing to show.
    return { ok: false, host: '', cookies: [] };
  }
}

export function clearSiteData(fenceId?: string): Promise<BrowserReply> {
  return reply(
    async () => {
      const page = pageInView();
      stayInside(fenceId);
      // Taken before the reload, so that the answer names the origin for which the clearing was
      // asked.
      const { origin } = new URL(page.address);
      // Storage goes first, so that the page loads again without it. If this fails, there is no
      // reload.
      await page.clearStorage();
      await page.reload();
      return `Cleared cookies and storage for ${origin}, and reloaded.`;
    },
    (problem) => `Could not clear: ${problem}`,
  );
}
