/*
 * Shows two views of one assistant profile: entries that can be forgotten one by one, and habits
 * that can only be forgotten together. A single read fills both sections, and each removal is
 * followed by another read, so the lines shown come from the assistant's answer and are not edited
 * locally. The habits arrive as one text, which is split into a row per line; blank lines are
 * dropped.
 */
import type { AssistantProfile } from '@brenvik/shared-types';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { IconButton } from '../../app/controls/IconButton';
import { counted } from '../../app/format';
import { useRepeated } from '../../app/useRepeated';
import { SettingsNote } from '../SettingsRow';
import { type Kept, readKept } from './keptAnswer';
import { MemorySection } from './MemorySection';

type ProfileLine = AssistantProfile['entries'][number];

/**
 * The kind is shown unless it is `preference`, and the count only from two upwards. A preference
 * "Uses tabs" said 3 times gives "Uses tabs · said 3×"; with no count given it is just "Uses
 * tabs".
 */
function lineText({ text, kind, said = 1 }: ProfileLine): string {
  const shownKind = kind && kind !== 'preference' ? ` · ${kind}` : '';
  return `${text}${shownKind}${said > 1 ? ` · said ${said}×` : ''}`;
}

/** What the assistant was told about the user, and what it has worked out by itself. */
export function ProfileSections() {
  // Undefined until the first reading ends, which both sections show as loading.
  const [profile, setProfile] = useState<Kept<AssistantProfile>>();
  // readKept hands the setter a function of the earlier value. A failed first reading therefore
  // gives null, while a failed later one keeps the profile already shown.
  const read = () => readKept(bridge.assistant?.profile?.(), setProfile);
  useRepeated(read, undefined);
  // The call has already been started by the click handler when it arrives here; it is undefined
  // if the bridge lacks the method.
  async function forget(call: Promise<void> | undefined) {
    // A failure is not reported. The reading below then simply shows the line again.
    await call?.catch(() => undefined);
    // This must wait for the call to end, or the answer could still contain what was just
    // forgotten.
    await read();
  }
  return (
    <>
      <MemorySection
        title="What it knows about you"
        help="Written as it learns — how you work, what you have told it not to do again. Read into every conversation, so a wrong line here is wrong everywhere."
        file={profile?.file}
        kept={profile}
      >
        {({ entries = [] }) =>
          entries.length === 0 ? (
            <SettingsNote>Nothing yet. It writes here when you tell it how you work.</SettingsNote>
          ) : (
            entries.map((line) => (
              <div key={line.text} className="kept-line">
                <span className="kept-text">{lineText(line)}</span>
                <span className="kept-word">{new Date(line.at).toLocaleDateString()}</span>
                <IconButton
                  small
                  icon="close"
                  label="Forget this"
                  onClick={() => void forget(bridge.assistant?.profileForget?.(line.text, true))}
                />
              </div>
            ))
          )
        }
      </MemorySection>
      <MemorySection
        title="What it has noticed"
        help="Worked out from when and where you work — not from anything you said, and not from what you said in it. No text is kept, only the time, the project and the language of each turn. The lines below are recomputed from that log every time it is read."
        file={profile?.observedFile}
        kept={profile}
      >
        {({ habits = '', observedTurns = 0 }) => (
          <>
            {(habits || 'Too few turns so far to call anything a pattern.')
              .split('\n')
              .filter(Boolean)
              .map((habit) => (
                <div key={habit} className="kept-line">
                  <span className="kept-text">{habit}</span>
                </div>
              ))}
            <div className="kept-line">
              <span className="kept-text faint">
                {observedTurns > 0
                  ? `Worked out from the last ${counted(observedTurns, 'turn')}.`
                  : 'Nothing has been recorded yet.'}
              </span>
              <IconButton
                small
                icon="close"
                label="Forget everything it has noticed"
                tip="Forget everything it has noticed — the log goes, and the lines above with it"
                disabled={observedTurns === 0}
                onClick={() => void forget(bridge.assistant?.profileForgetObserved?.())}
              />
            </div>
          </>
        )}
      </MemorySection>
    </>
  );
}
