import type { ChatErrorKind, ChatTurnMode, PlanStep } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';

export const PLAN_STEP_LIMIT = 12;
const DETAIL_MAX_CHARS = 1200;

const NUMBERED = /^( {0,3})(\d{1,2})[.)]\s+(\S.{2,})$/;
const HEADING = /^#{1,6}\s+(.*)$|^\*\*(.+)\*\*:?$/;

const cleanStepTitle = (text: string) =>
  text
    .replace(/[*_`]/g, '')
    .replace(/\s+/g, ' ')
    .replace(/[:\s]+$/, '')
    .trim();

/** A line that would make the detail too long is left out. */
function withDetail(step: PlanStep, line: string): PlanStep {
  const added = line.trim();
  const detail = step.detail ? `${step.detail}\n${added}` : added;
  return added && detail.length <= DETAIL_MAX_CHARS ? { ...step, detail } : step;
}

const stepOf = (title: string): PlanStep => ({ title: cleanStepTitle(title), status: 'pending' });

type Steps = readonly PlanStep[];
const longest = (runs: readonly Steps[]) =>
  runs.reduce<Steps | undefined>(
    (best, run) => (run.length > (best?.length ?? 0) ? run : best),
    undefined,
  );

/** The numbered list under the heading "Plan", else the longest one. */
function extractPlanSteps(text: string): Steps | undefined {
  const lines = text.split(/\r?\n/);
  const sections: { readonly heading: string; readonly steps: Steps }[] = [];
  let heading = '';
  let run: PlanStep[] = [];
  let runIndent = 0;
  const endRun = () => {
    if (run.length >= 2) sections.push({ heading, steps: run });
    run = [];
  };

  for (const line of lines) {
    const [, indent = '', number, title = ''] = NUMBERED.exec(line) ?? [];
    // A numbered list inside a step is indented. It belongs to that step.
    const isNested = run.length > 0 && indent.length >= runIndent + 2;
    if (Number(number) === run.length + 1 && !isNested) {
      if (run.length === 0) runIndent = indent.length;
      run.push(stepOf(title));
    } else if (/^\s{2,}\S/.test(line)) {
      const last = run.pop();
      if (last) run.push(withDetail(last, line));
    } else if (line.trim()) {
      endRun();
      const [, hashed, bold] = HEADING.exec(line.trimEnd()) ?? [];
      heading = (hashed ?? bold)?.toLowerCase().trim() ?? heading;
    }
  }
  endRun();
  const plan = sections.find((section) => /^plan\b/.test(section.heading));
  return plan?.steps ?? longest(sections.map(({ steps }) => steps)) ?? longestNumberedRun(lines);
}

/** For a list whose steps have text between them. Only the numbered lines count. */
function longestNumberedRun(lines: readonly string[]): Steps | undefined {
  const runs: PlanStep[][] = [];
  for (const line of lines) {
    const [, , number, title = ''] = NUMBERED.exec(line) ?? [];
    const run = runs.at(-1);
    if (Number(number) === 1) runs.push([stepOf(title)]);
    else if (run && Number(number) === run.length + 1) run.push(stepOf(title));
  }
  return longest(runs.filter((run) => run.length >= 2));
}

/** The first steps of the plan in a reply, and how many more there were. */
export function planFromReply(
  text: string,
): { readonly steps: Steps; readonly overflow: number } | undefined {
  const steps = extractPlanSteps(text);
  return (
    steps && {
      steps: steps.slice(0, PLAN_STEP_LIMIT),
      overflow: Math.max(0, steps.length - PLAN_STEP_LIMIT),
    }
  );
}

interface PlanReply {
  readonly content: string;
  readonly mode?: ChatTurnMode;
  readonly permissionMode?: ChatTurnMode;
  readonly error?: string;
  readonly errorKind?: ChatErrorKind;
}

/** What a message gets from the reply of a turn that was to make a plan. */
export function planFieldsFor({
  content,
  mode,
  permissionMode,
  error,
}: PlanReply): Pick<ChatMessageRecord, 'plan' | 'planState' | 'planOverflow'> {
  if ((mode ?? permissionMode) !== 'plan' || error) return {};
  const plan = planFromReply(content);
  if (!plan) return {};
  return {
    plan: plan.steps,
    planState: 'pending',
    ...(plan.overflow > 0 && { planOverflow: plan.overflow }),
  };
}
