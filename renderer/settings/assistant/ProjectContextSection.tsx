/*
 * Lets the user read and change the standing context of one open project at a time. Chips choose
 * the project path, useProjectContext loads the entries for that path and returns the functions
 * that change them, and MemorySection handles the loading and no-answer states. Adding, editing
 * and removing all pass through one local function that turns a refusal into the error message
 * below the form. Without an open project only a short note is shown.
 */
import type { ContextKind } from '@brenvik/shared-types';
import { type FormEvent, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { IconButton } from '../../app/controls/IconButton';
import { Select } from '../../app/controls/Select';
import { TextField } from '../../app/controls/TextField';
import { basename } from '../../app/format';
import { blurOnEnter } from '../blurOnEnter';
import { SettingsError } from '../SettingsError';
import { SettingsGroup, SettingsNote } from '../SettingsRow';
import { MemorySection } from './MemorySection';
import { useProjectContext } from './useProjectContext';

/**
 * The order here is the order in the select. The type rejects an unknown kind but does not notice
 * one that is left out.
 */
const KINDS: readonly ContextKind[] = ['objective', 'rule', 'resource', 'question', 'note'];
const KIND_OPTIONS = KINDS.map((kind) => ({ value: kind, label: kind }));

/**
 * The path identifies the project: it is the key of its chip, marks the chosen one and selects the
 * context to load. The name is only shown.
 */
export interface OpenProject {
  readonly path: string;
  readonly name: string;
}

export function ProjectContextSection({ projects }: { projects: readonly OpenProject[] }) {
  const [first] = projects;
  // The inner component is mounted only when there is a project, so its path state always has a
  // real value to start from.
  if (first) return <ProjectContexts {...{ projects, first }} />;
  return (
    <SettingsGroup
      title="Project context"
      help="Standing instructions, links and what you are working on, per project."
    >
      <SettingsNote>No projects are open.</SettingsNote>
    </SettingsGroup>
  );
}

interface ProjectContextsProps {
  projects: readonly OpenProject[];
  first: OpenProject;
}

function ProjectContexts({ projects, first }: ProjectContextsProps) {
  // `first` matters only for the first render. When the list of projects changes later, the chosen
  // path stays.
  const [path, setPath] = useState(first.path);
  const { context, add, edit, remove } = useProjectContext(path);
  // The kind is kept after an entry is added, so several of one kind can be entered in a row.
  const [kind, setKind] = useState<ContextKind>('rule');
  const [text, setText] = useState('');
  const [error, setError] = useState<string>();

  // Takes a call that is already running. It needs no catch, because the functions of
  // useProjectContext turn a failure into a result with `ok: false` and a detail.
  async function change(call: ReturnType<typeof add>) {
    const { ok, detail } = await call;
    // A success also clears the message of an earlier failure.
    setError(ok ? undefined : detail);
    return ok;
  }
  async function submit(event: FormEvent) {
    event.preventDefault();
    // Text of spaces alone is not sent. The trimming of other text is done by `add`.
    if (!text.trim()) return;
    // The field is emptied before the call is awaited, so the next entry can be typed meanwhile.
    // `text` still holds the submitted value in this closure, which is what makes it possible to
    // put it back.
    setText('');
    // Text that could not be saved comes back, unless the next one was begun.
    if (!(await change(add(kind, text)))) setText((typed) => typed || text);
  }
  return (
    <MemorySection
      title="Project context"
      help="Standing instructions, links to check, and what is being worked on. Both of you write here; it is read into every conversation about this project."
      file={context?.file}
      kept={context}
      head={
        <div className="kept-projects">
          {projects.map((project) => (
            <Chip
              key={project.path}
              pressed={project.path === path}
              onClick={() => setPath(project.path)}
            >
              {project.name}
            </Chip>
          ))}
        </div>
      }
    >
      {({ entries = [] }) => (
        <>
          {entries.length === 0 && <SettingsNote>Nothing yet for {basename(path)}.</SettingsNote>}
          {entries.map((entry) => (
            <div key={entry.id} className="kept-line">
              <span
                className="kept-word"
                data-tone={entry.kind === 'objective' ? 'accent' : undefined}
              >
                {entry.kind}
              </span>
              <input
                // A changed entry replaces what the field holds.
                key={entry.text}
                className="input"
                aria-label={`Change this ${entry.kind}`}
                defaultValue={entry.text}
                onKeyDown={blurOnEnter}
                onBlur={({ target }) => {
                  // The field is uncontrolled, so typing changes no state and the text is compared
                  // only on leaving it. Enter takes the same way, since it blurs the field.
                  const typed = target.value.trim();
                  // An emptied field gets its old text back and does not remove the entry. For an
                  // entry "Use tabs", typing " Use tabs " writes nothing, while "Use spaces" is
                  // saved.
                  if (!typed) target.value = entry.text;
                  else if (typed !== entry.text) void change(edit(entry.id, typed));
                }}
              />
              <span
                className="kept-word"
                title={entry.source === 'assistant' ? 'the assistant wrote this' : 'you wrote this'}
              >
                {entry.source === 'assistant' ? 'it' : 'you'}
              </span>
              <IconButton
                small
                icon="close"
                label="Remove"
                onClick={() => void change(remove(entry.id))}
              />
            </div>
          ))}
          <form className="kept-add" onSubmit={(event) => void submit(event)}>
            <Select
              label="Kind"
              labelHidden
              options={KIND_OPTIONS}
              value={kind}
              onChange={setKind}
            />
            <TextField
              label="New entry"
              labelHidden
              placeholder="a link, a standing instruction, what we are doing now…"
              value={text}
              onChange={setText}
            />
            <Button type="submit" disabled={!text.trim()}>
              Add
            </Button>
          </form>
          <SettingsError message={error} />
        </>
      )}
    </MemorySection>
  );
}
