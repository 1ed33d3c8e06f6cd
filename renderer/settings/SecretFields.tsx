/*
 * Lets the user enter keys and saves them when a field loses the focus. Loaded and typed values
 * are held apart and merged for display with the typed ones on top, so a late load does not
 * overwrite what was entered meanwhile. Where the bridge has no `save`, a sentence takes the place
 * of the fields.
 */
import type { UserSecrets } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { TextField } from '../app/controls/TextField';
import { blurOnEnter } from './blurOnEnter';

const SAVED_MS = 1600;

interface SecretField {
  readonly name: keyof UserSecrets;
  readonly label: string;
  readonly type: 'password' | 'url' | 'email';
  readonly placeholder: string;
}

/** Keys of the user's own. Only the windows of the computer itself may read or change them. */
export function SecretFields({ fields }: { fields: readonly SecretField[] }) {
  const mayEnter = Boolean(bridge.secrets?.save);
  if (mayEnter) return <OwnFields fields={fields} />;
  return <p className="faint">Enter it in Brenvik on the computer itself.</p>;
}

/** They are saved together, whenever one of the fields is left. */
function OwnFields({ fields }: { fields: readonly SecretField[] }) {
  const [stored, setStored] = useState<UserSecrets>();
  const [typed, setTyped] = useState<UserSecrets>({});
  const texts: UserSecrets = { ...stored, ...typed };
  const [isSaved, setSaved] = useState(false);
  useEffect(() => {
    const visit = new AbortController();
    bridge.secrets?.load?.().then(
      (answer) => {
        // An answer without keys still counts as loaded, because `{}` is truthy. From then on
        // `save` sends every field, filled or not.
        if (!visit.signal.aborted) setStored(answer ?? {});
      },
      () => undefined,
    );
    return () => visit.abort();
  }, []);
  useEffect(() => {
    if (!isSaved) return;
    // A further save while the note is visible sets the same value, so this effect does not run
    // again and the first timer still ends the note.
    const timer = setTimeout(() => setSaved(false), SAVED_MS);
    return () => clearTimeout(timer);
  }, [isSaved]);

  async function save() {
    // Before the stored keys are known, an empty field does not mean that its key was removed.
    const known = fields.filter(({ name }) => stored || typed[name] !== undefined);
    if (known.length === 0) return;
    // A typed ' new ' is sent as 'new'.
    const trimmed = known.map(({ name }) => [name, texts[name]?.trim() ?? '']);
    // A rejected save counts as false: no note appears, and the typed text stays in the field.
    const answer = await bridge.secrets?.save?.(Object.fromEntries(trimmed)).catch(() => false);
    if (answer) setSaved(true);
  }
  const isComplete = fields.every(({ name }) => texts[name]?.trim());
  return (
    <div className="secret-fields">
      {fields.map(({ name, label, type, placeholder }) => (
        <TextField
          key={name}
          {...{ label, type, placeholder }}
          labelHidden
          autoComplete="off"
          spellCheck={false}
          value={texts[name] ?? ''}
          onChange={(text) => setTyped((before) => ({ ...before, [name]: text }))}
          onKeyDown={blurOnEnter}
          onBlur={() => void save()}
        />
      ))}
      <span className="faint" role="status">
        {isSaved ? 'Saved' : !isComplete && 'Not set'}
      </span>
    </div>
  );
}
