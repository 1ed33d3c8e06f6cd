import type { BrowserReply } from '@brenvik/shared-types';
import { clickLabelled, fillField } from './pageScripts';
import { pageInView, Refusal, reply, runInside } from './runInPage';

/** Clicks what has this label. Models know labels, not coordinates. */
export function clickText(label: string, fenceId?: string): Promise<BrowserReply> {
  return reply(
    async () => {
      const page = pageInView();
      const wanted = label.trim();
      if (!wanted) throw new Refusal('Nothing to click.');
      const clicked = await runInside(fenceId, page, clickLabelled, wanted);
      if (clicked === null) throw new Refusal('Nothing on the page says that.');
      return `Clicked ${clicked}.`;
    },
    (problem) => `Could not click: ${problem}.`,
  );
}

/** Replaces the content of a field. Without a hint, it is the focused one or the first. */
export function typeInto(text: string, into = '', fenceId?: string): Promise<BrowserReply> {
  return reply(
    async () => {
      const field = await runInside(fenceId, pageInView(), fillField, text, into);
      if (field === null) throw new Refusal('No field like that on the page.');
      return `Typed into ${field}.`;
    },
    (problem) => `Could not type: ${problem}.`,
  );
}
