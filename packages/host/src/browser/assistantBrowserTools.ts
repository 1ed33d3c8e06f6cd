import type { AssistantTool, Proposal } from '../assistant/assistantTool';
import type { HostCore } from '../hostCore';
import { browserAccess, noteBrowserUse } from './browserAccess';
import { isLocalUrl } from './isLocalUrl';
import {
  CLEAR_SITE,
  CLICK,
  MOVE,
  OPEN_PAGE,
  type PageTool,
  READING_TOOLS,
  TYPE,
} from './pageTools';

const BARE_LOCALHOST = /^localhost(:\d+)?([/?#]|$)/i;

/** The browser's tools for the assistant, if the user has allowed them. It may be on any page. */
export function assistantBrowserTools({
  desktop,
  stateDir,
}: Pick<HostCore, 'desktop' | 'stateDir'>): readonly AssistantTool[] {
  if (!browserAccess(stateDir).enabled) return [];

  const given = (
    { use, ...tool }: PageTool,
    proposes?: AssistantTool['proposes'],
  ): AssistantTool => ({
    ...tool,
    ...(proposes && { proposes }),
    run(input) {
      noteBrowserUse(tool.name);
      return use((method, ...args) => desktop.browser(method, args), input);
    },
  });
  /** The user sees on which page it happens: a page can talk the model into a click elsewhere. */
  async function onPage(summary: string, task: string): Promise<Proposal> {
    const address = await desktop.browser('previewStatus', []);
    if (!address) throw new Error('No page is open.');
    return { summary, task: `${task}\n\nOn ${address}` };
  }

  return [
    ...READING_TOOLS.map((tool) => given(tool)),
    given(OPEN_PAGE, ({ address }) => {
      const wanted = String(address ?? '').trim();
      // An address can carry what the model knows to somebody else.
      const staysHere = !wanted || BARE_LOCALHOST.test(wanted) || isLocalUrl(wanted);
      return staysHere ? undefined : { summary: 'Open a page in the browser', task: wanted };
    }),
    given(MOVE),
    given(CLICK, ({ label }) => onPage('Click on the page', String(label ?? ''))),
    given(TYPE, ({ text, field }) =>
      onPage(field ? `Type into “${field}”` : 'Type into the page', String(text ?? '')),
    ),
    given(CLEAR_SITE, () =>
      onPage('Clear the site’s data', 'Remove its cookies and everything else that it has stored.'),
    ),
  ];
}
