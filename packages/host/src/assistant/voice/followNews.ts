import { IPC, type Stop, type WorkspaceFeedEvent } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import type { HostCore } from '../../hostCore';
import { fromOutside } from '../../untrustedMarks';
import type { WorkFollower } from '../conversation';
import { newsOf } from '../tellNews';

const ENDS: readonly WorkspaceFeedEvent['kind'][] = ['command-finished', 'agent-finished'];

const JUST_NOW_MS = 3000;

/**
 * Tells the model of a call what has ended or waits for the user, so that they need not ask. Of what the assistant has
 * started itself, they want to hear every end.
 */
export function followNews(
  { events, stateDir }: HostCore,
  latest: () => readonly WorkspaceFeedEvent[],
  mention: (text: string) => void,
): WorkFollower & { readonly stop: Stop } {
  const started = new Set<string>();

  const isEndOf = (event: WorkspaceFeedEvent, isMine: (terminalId: string) => boolean) =>
    ENDS.includes(event.kind) && 'terminalId' in event && isMine(event.terminalId);

  const tell = (event: WorkspaceFeedEvent) =>
    mention(
      [
        fromOutside('an event of the workspace', JSON.stringify(event)),
        'Tell the user in one short sentence. If something has failed, look first why.',
      ].join('\n'),
    );

  return {
    stop: events.subscribe(({ channel, args }) => {
      if (channel !== IPC.assistant.feedEvent) return;
      const event = args[0] as WorkspaceFeedEvent;
      const isFocused = loadSettings(stateDir).assistantFocusMode === true;
      const isMine = isEndOf(event, (terminalId) => started.delete(terminalId));
      if (isMine || newsOf(event, isFocused)) tell(event);
    }),
    began({ terminalId = '' }) {
      // A quick command has ended before its window reports the terminal.
      const end = latest()
        .filter(({ at }) => Date.now() - at < JUST_NOW_MS)
        .findLast((event) => isEndOf(event, (id) => id === terminalId));
      if (end) tell(end);
      else started.add(terminalId);
    },
    ended() {},
  };
}
