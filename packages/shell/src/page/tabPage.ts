import type { HostOptions, HostTools, hostPage } from './hostPage';

/**
 * Starts the host page in an ordinary tab. The tab's secret is nowhere a page can read it, except while one document
 * follows another: then it waits in the tab's own storage, which other ports and other tabs do not share.
 */
export async function tabPage(run: typeof hostPage, tools: HostTools): Promise<void> {
  const STORED = 'brenvik-tab';
  const key = location.hash.slice(1) || sessionStorage.getItem(STORED) || '';
  sessionStorage.removeItem(STORED);
  history.replaceState(null, '', location.pathname);

  const answer = await fetch('/~shell/enter', { method: 'POST', body: key });
  if (!answer.ok) {
    document.body.textContent = await answer.text();
    document.body.style.cssText =
      'font:16px system-ui;color:gray;text-align:center;margin-top:40vh';
    return;
  }
  const { secret, host } = (await answer.json()) as { secret: string; host: HostOptions };
  addEventListener('pagehide', () => sessionStorage.setItem(STORED, secret));
  run(host, tools);
}
