/*
 * Lists the work that the assistant tracks and lets the user mark an item as done or drop it. The
 * list is read through useRepeated, again when the bridge reports a change, and after each update
 * made here. Both buttons only send a new state with a reason; the row changes when the next
 * reading brings that state back.
 */
import type { TrackedWork, WorkState } from '@brenvik/shared-types';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { IconButton } from '../../app/controls/IconButton';
import { basename } from '../../app/format';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { useRepeated } from '../../app/useRepeated';
import { SettingsNote } from '../SettingsRow';
import { type Kept, readKept } from './keptAnswer';
import { MemorySection } from './MemorySection';

/**
 * The Record type demands a label for each WorkState, so a new state without one fails type
 * checking.
 */
const STATE_LABELS: Readonly<Record<WorkState, string>> = {
  waiting_for_user: 'waiting on you',
  blocked: 'stopped',
  needs_review: 'check it',
  running: 'running',
  ready: 'ready',
  proposed: 'proposed',
  unknown: 'lost track',
  deferred: 'later',
  completed: 'done',
  cancelled: 'dropped',
};
/**
 * States whose label is shown in the accent tone. `needs_review` is not among them.
 */
const NEEDS_USER: ReadonlySet<WorkState> = new Set(['waiting_for_user', 'blocked']);

/**
 * Builds the tooltip, one fact per line: evidence and time, the verification status, then each
 * check. A failed check "Lint" with the detail "2 errors" gives "FAIL Lint: 2 errors", and without
 * a detail "FAIL Lint".
 */
function tipOf({ evidence, updatedAt, verification }: TrackedWork): string {
  const lines = [
    [evidence, new Date(updatedAt).toLocaleString()].filter(Boolean).join(' · '),
    verification && `Verification: ${verification.status}`,
    ...(verification?.results ?? []).map(
      ({ passed, title, detail }) =>
        `${passed ? 'PASS' : 'FAIL'} ${title}${detail ? `: ${detail}` : ''}`,
    ),
  ];
  // Without a verification its line is undefined and is dropped here, so no blank line appears.
  return lines.filter(Boolean).join('\n');
}

export function WorkTrackingSection() {
  const [work, setWork] = useState<Kept<readonly TrackedWork[]>>();
  const read = () => readKept(bridge.assistant?.work?.(), setWork);
  useRepeated(read, undefined);
  // Brings in changes made elsewhere, such as by the assistant itself.
  useBridgeEvent(bridge.assistant?.onWorkChanged, () => void read());
  // A failed update is not reported; the reading afterwards shows the state that still holds.
  async function update(id: string, state: WorkState, reason: string) {
    await bridge.assistant?.workUpdate?.(id, state, reason).catch(() => undefined);
    await read();
  }
  return (
    <MemorySection
      title="Work it is tracking"
      help="Delegated work and its results. Work completes when all configured checks pass, or when you mark it done."
      kept={work}
    >
      {(items) => {
        // Dropping an item sets it to `cancelled` and does not delete it, so such items can still
        // arrive and are hidden here. Completed ones stay listed, without the check button.
        const shown = items.filter(({ state }) => state !== 'cancelled');
        // Counted after the filter, so a list of nothing but cancelled items also gets the note.
        if (shown.length === 0) return <SettingsNote>Nothing tracked.</SettingsNote>;
        return shown.map((item) => (
          <div key={item.id} className="kept-line">
            <span
              className="kept-word"
              data-tone={NEEDS_USER.has(item.state) ? 'accent' : undefined}
            >
              {STATE_LABELS[item.state]}
            </span>
            <span className="kept-text" title={tipOf(item)}>
              {item.title}
              {item.verification && (
                <small className="faint"> · checks {item.verification.status}</small>
              )}
            </span>
            {item.projectPath && <span className="kept-word">{basename(item.projectPath)}</span>}
            {item.state !== 'completed' && (
              <IconButton
                small
                icon="check"
                label="Mark it done yourself"
                onClick={() => void update(item.id, 'completed', 'marked done in settings')}
              />
            )}
            <IconButton
              small
              icon="close"
              label="Drop it"
              onClick={() => void update(item.id, 'cancelled', 'dropped in settings')}
            />
          </div>
        ));
      }}
    </MemorySection>
  );
}
