/*
 * Takes a link to a skill, shows what the host found there and adds it once the user agrees. The
 * link goes to previewSkill, whose answer fills the card; the token in that preview, not the link,
 * then goes to addSkill, so a preview must come first. Both calls pass through outcome, which
 * turns a missing bridge, a rejection or an empty error into a failure with words. One busy state
 * covers both calls and locks the buttons that start them.
 */
import type { CustomSkill, Result, SkillPreview } from '@brenvik/shared-types';
import { failure, messageOf } from '@brenvik/shared-types/result';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Notice } from '../../app/controls/Notice';
import { TextField } from '../../app/controls/TextField';
import { counted } from '../../app/format';
import { Markdown } from '../../app/markdown/Markdown';
import { stripFrontMatter } from './stripFrontMatter';
import { shortSha } from './useSkills';

interface AddSkillPanelProps {
  /**
   * Runs once the host has added the skill, before the panel clears itself.
   */
  onAdded: (skillId: string) => void;
  /** The skills that the company has added already: a link can bring one of them up to date. */
  updates: readonly CustomSkill[];
}

/** The answer of the host, or what went wrong on the way, in words for the user. */
async function outcome<T extends object>(
  call: Promise<Result<T>> | undefined,
  text: string,
): Promise<Result<T>> {
  // Without a bridge or its method the call is undefined, and so is the answer. A rejected call
  // becomes a failure, so the callers need no try block.
  const answer = await call?.catch((error: unknown) => failure(messageOf(error)));
  // A failure with an empty message gets the fallback text: the panel shows its alert only for a
  // non-empty error, so the user would otherwise see nothing.
  return answer && (answer.success || answer.error) ? answer : failure(text);
}

/** Nothing is kept until the user has seen the skill and adds it. */
export function AddSkillPanel({ onAdded, updates }: AddSkillPanelProps) {
  const [link, setLink] = useState('');
  // Undefined while no call is running. The values are kept apart because only 'reading' gives the
  // Preview button its busy text, while either one disables it.
  const [busy, setBusy] = useState<'reading' | 'adding'>();
  const [error, setError] = useState('');
  const [preview, setPreview] = useState<SkillPreview>();

  // Serves both Cancel and a finished addition. It leaves busy alone, which add resets itself.
  function clear() {
    setPreview(undefined);
    setError('');
    setLink('');
  }
  async function read() {
    // Enter in the field gets here without the button, so the disabled button alone would not stop
    // a second read.
    if (!link.trim() || busy) return;
    setBusy('reading');
    setError('');
    // The old card goes at once; otherwise it would stay beside a link it does not belong to, even
    // after a failed read.
    setPreview(undefined);
    const answer = await outcome(
      bridge.hq?.previewSkill?.(link.trim()),
      'Could not read that link.',
    );
    if (answer.success) setPreview(answer.preview);
    else setError(answer.error);
    setBusy(undefined);
  }
  async function add({ token }: SkillPreview) {
    setBusy('adding');
    const answer = await outcome(bridge.hq?.addSkill?.(token), 'Could not add it.');
    // A failed addition keeps the preview and the link, so the user can press Add again.
    if (answer.success) {
      onAdded(answer.skill.id);
      clear();
    } else setError(answer.error);
    setBusy(undefined);
  }

  return (
    <section className="add-skill">
      <h4 className="label">Add a skill</h4>
      <div className="add-skill-link">
        <TextField
          label="Where the skill is"
          labelHidden
          spellCheck={false}
          placeholder="A GitHub link, a link from a skills directory, or a skills add command"
          value={link}
          onChange={(text) => {
            setLink(text);
            // The error is about the link that was sent, so it goes with the first edit.
            setError('');
          }}
          onKeyDown={(event) => {
            // Enter that confirms the composition of an input method is no wish to send the link.
            // With an empty field the key is left to the dialog.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing || !link.trim()) return;
            // The dialog around it would go on to its next step.
            event.stopPropagation();
            void read();
          }}
        />
        <Button
          busy={busy === 'reading' && 'Reading…'}
          disabled={!link.trim() || Boolean(busy)}
          onClick={read}
        >
          Preview
        </Button>
      </div>
      {error && (
        <p role="alert" className="tone" data-tone="danger">
          {error}
        </p>
      )}
      {preview && (
        <SkillPreviewCard
          preview={preview}
          isUpdate={updates.some(({ id }) => id === preview.id)}
          isBusy={Boolean(busy)}
          onAdd={() => add(preview)}
          onCancel={clear}
        />
      )}
    </section>
  );
}

interface SkillPreviewCardProps {
  preview: SkillPreview;
  /**
   * Chooses the wording of the button. The summary of changes needs this and also changes in the
   * preview.
   */
  isUpdate: boolean;
  isBusy: boolean;
  onAdd: () => void;
  onCancel: () => void;
}

/**
 * Puts the flags above the text of the skill, so that the user meets the warnings first. In the
 * heading, filter(Boolean) drops an empty directory: a skill at the root of its repository shows
 * the repository alone, without a trailing slash.
 */
function SkillPreviewCard({ preview, isUpdate, isBusy, onAdd, onCancel }: SkillPreviewCardProps) {
  const { name, when, source, license, flags, entry, files, changes } = preview;
  const sha = shortSha(source.sha);
  return (
    <article className="card skill-preview" aria-label={name}>
      <header>
        <h3>{name}</h3>
        <span className="faint cut">
          {[source.repo, source.dir].filter(Boolean).join(' / ')} @ {sha}
        </span>
        <Chip tone={license ? undefined : 'warn'}>{license ?? 'No licence stated'}</Chip>
      </header>
      <div className="skill-preview-body">
        <p>{when}</p>
        {isUpdate && changes && (
          <p>
            Updates the copy you added — {changes.added.length} new, {changes.changed.length}{' '}
            changed, {changes.removed.length} removed.
          </p>
        )}
        {flags.length > 0 && (
          <Notice tone="warn">
            Read these first — they ask the agent to reach out or install something
          </Notice>
        )}
        {flags.length > 0 && (
          <ul>
            {flags.map((flag) => (
              <li key={flag}>{flag}</li>
            ))}
          </ul>
        )}
        <Markdown content={stripFrontMatter(entry)} className="skill-preview-entry" />
        <details>
          <summary>
            {counted(files.length, 'file')} · text only, pinned to {sha} · nothing in it is run by
            Brenvik
          </summary>
          <ul className="code">
            {files.map(({ path, bytes }) => (
              <li key={path}>
                {path} <span className="faint">{bytes} B</span>
              </li>
            ))}
          </ul>
        </details>
      </div>
      <footer className="actions">
        <Button onClick={onCancel}>Cancel</Button>
        <Button kind="primary" disabled={isBusy} onClick={onAdd}>
          {isUpdate ? 'Update skill' : 'Add skill'}
        </Button>
      </footer>
    </article>
  );
}
