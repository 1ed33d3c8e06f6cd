/*
 * Turns a tester's answer into steps in the app and tells in words what came of them. `stepsIn`
 * picks the usable actions, and `doSteps` runs them one after another on the hidden page,
 * reporting each success to its caller through `done`. The text it returns has a sentence for each
 * step done and, after a failure, the reason.
 */
import { messageOf, textOf } from '@brenvik/shared-types';
import type { HiddenPage } from '@brenvik/shell/chromium/hiddenPage';
import type { AgentAction, AgentAnswer } from '../askAgent';

/** What a tester can do in the app. */
const STEPS = ['open', 'click', 'type', 'press', 'wait', 'look'] as const;
type StepName = (typeof STEPS)[number];
const MOST_STEPS = 12;

export const STEP_EXAMPLE = {
  reply: 'I add an entry.',
  actions: [
    { type: 'open', path: '/' },
    { type: 'click', on: 'Add' },
    { type: 'type', into: 'Name', text: 'Peas' },
    { type: 'press', key: 'Enter' },
    { type: 'wait', for: 'Peas' },
    { type: 'look' },
  ],
};

/**
 * Filters before it cuts, so actions of other types do not use up the 12 places.
 */
export const stepsIn = ({ actions }: AgentAnswer): readonly AgentAction[] =>
  actions.filter(({ type }) => STEPS.some((step) => step === type)).slice(0, MOST_STEPS);

/** An address of the app itself. */
function addressOf(path: string, home: string): string {
  const address = new URL(path, home);
  const isOwn = address.protocol !== 'file:' || address.href.startsWith(new URL('.', home).href);
  if (address.origin === new URL(home).origin && isOwn) return address.href;
  throw new Error('Only pages of the app can be opened.');
}

/** Does one step, and answers how a person would tell it. */
async function doStep(page: HiddenPage, step: AgentAction, home: string): Promise<string> {
  const text = (name: string) => textOf(step[name]) ?? '';
  switch (step.type as StepName) {
    case 'open':
      await page.open(addressOf(text('path') || '/', home));
      return `Opened ${text('path') || '/'}`;
    case 'click':
      await page.click(text('on'));
      return `Clicked "${text('on')}"`;
    case 'type':
      await page.type(text('into'), text('text'));
      return `Typed "${text('text')}" into "${text('into')}"`;
    case 'press':
      await page.press(text('key'));
      return `Pressed ${text('key')}`;
    case 'wait':
      await page.waitFor(text('for'));
      return `"${text('for')}" appeared`;
    // Nothing is asked of the page here; the step matters only to `done`.
    case 'look':
      return 'Looked';
  }
}

/** Does the steps in their order, up to the first one that fails. */
export async function doSteps(
  page: HiddenPage,
  steps: readonly AgentAction[],
  home: string,
  done: (step: AgentAction, told: string) => Promise<void>,
): Promise<string> {
  const lines: string[] = [];
  for (const step of steps) {
    try {
      const told = await doStep(page, step, home);
      lines.push(`${told}.`);
      // Awaited inside the `try`, so a rejection of `done` also ends the steps and is told as a
      // failure.
      await done(step, told);
    } catch (error) {
      const { type, ...words } = step;
      lines.push(`This failed: ${type} ${JSON.stringify(words)}: ${messageOf(error)}`);
      // Compares the objects themselves, so a repeated equal step is not taken for the last one.
      // If the second of three fails, this line is added; if the third fails, it is not.
      if (step !== steps.at(-1)) lines.push('The steps after it were left out.');
      break;
    }
  }
  return lines.join('\n');
}
