import type { FrameOptions, FrameTools, framePage } from './framePage';

/**
 * Starts the frame page in an ordinary tab. The tab's secret is not readable for a page. Only during a reload it is in
 * the tab's own storage, which other ports and tabs do not share.
 */
export async function tabPage(run: typeof framePage, tools: FrameTools): Promise<void> {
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
  const { secret, frame } = (await answer.json()) as { secret: string; frame: FrameOptions };
  addEventListener('pagehide', () => sessionStorage.setItem(STORED, secret));
  run(frame, tools);
}
