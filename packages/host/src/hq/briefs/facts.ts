import type { OfficeTicket } from '@brenvik/shared-types';
import type { AgentTask } from '../askAgent';
import type { TicketFile } from '../ticketFile';

/** What a step adds to the task of `askAgent`. */
export type Brief = Pick<AgentTask, 'brief' | 'may' | 'check' | 'usesApp'>;

export const READING = { edit: false, run: 'never', network: false } as const;
export const BUILDING = { edit: true, run: 'freely', network: false } as const;
/** Commands run, and change nothing that stays. */
export const TRYING = { edit: false, run: 'freely', network: false, isScratch: true } as const;

/** A longer change is named by its files, and read in the folder. */
const MOST_PATCH_CHARS = 60_000;

export const sections = (...texts: readonly (string | undefined | false)[]) =>
  texts.filter(Boolean).join('\n\n');

/** What people and other models have written stands between marks, so that it is not taken for the task. */
export const quoted = (name: string, text: string | undefined) =>
  text?.trim() && `<${name}>\n${text.trim().replaceAll(`</${name}`, `< /${name}`)}\n</${name}>`;

/** The ticket as it was filed. A part has the words of its plan, and also those of the whole ticket. */
export function ticketFacts(
  { ref }: OfficeTicket,
  whole: OfficeTicket | undefined,
  file: TicketFile = {},
): string {
  const wholeRef = whole && whole.ref.id !== ref.id ? whole.ref : undefined;
  return sections(
    quoted('ticket', `${ref.key} · ${ref.title}\n\n${ref.description ?? ''}`),
    quoted('context', file.context),
    wholeRef && 'It belongs to this ticket. If that has more parts, others build them:',
    wholeRef &&
      quoted(
        'whole-ticket',
        `${wholeRef.key} · ${wholeRef.title}\n\n${wholeRef.description ?? ''}`,
      ),
  );
}

/** Why the ticket came back, if it did. */
export function comeBack({ stage, history }: OfficeTicket): string | undefined {
  const isBack = stage === 'changes-requested' || stage === 'qa-failed';
  return isBack ? history.at(-1)?.note : undefined;
}

export function changeFacts({ detail: { patch = '', files = [], tests } }: OfficeTicket): string {
  const names = files.map(({ path }) => path).join('\n');
  const change =
    patch && patch.length <= MOST_PATCH_CHARS
      ? quoted('change', patch)
      : sections('The change is long, so read these files in the folder.', quoted('files', names));
  const state = tests?.ok ? 'passed' : 'failed';
  const checks = tests?.command
    ? sections(`${tests.command} ${state}.`, tests.note, tests.output?.slice(-4000))
    : tests?.note && `They did not run: ${tests.note}`;
  return sections(change, quoted('project-checks', checks));
}
