/*
 * Lets the user search for a terminal to open and choose it by key or pointer, while the focus
 * stays in the search field. The query and the props give groups of choices on each render, and
 * these are also laid out as one flat list, whose positions tie together the arrow keys, the
 * highlight and the element ids. A choice leaves through onPick for a person or onShell for a
 * folder; closing the picker afterwards is up to the parent.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { Dot } from '../../app/controls/Dot';
import { Icon } from '../../app/controls/Icon';
import { SearchField } from '../../app/controls/SearchField';
import './AddTerminalPicker.css';
import { type TerminalChoice, terminalChoices } from './terminalChoices';

interface AddTerminalPickerProps {
  company: HqCompany;
  /** Whose terminal is not open. */
  people: readonly StaffAgent[];
  /**
   * Decides between the live dot and one in the person's own colour.
   */
  isBusy: (agentId: string) => boolean;
  /** The home folder, once it is known. */
  home: string | undefined;
  onPick: (agentId: string) => void;
  onShell: (cwd: string, label: string) => void;
  onClose: () => void;
}

/** A list with a search: whose terminal to open, or where to start a shell of the user. */
export function AddTerminalPicker(props: AddTerminalPickerProps) {
  const { company, people, isBusy, home, onPick, onShell, onClose } = props;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState('');
  // The position last asked for. It may lie past the end once the list has become shorter, so
  // everything else reads `active`.
  const [wanted, setWanted] = useState(0);
  const groups = terminalChoices(company, people, home, query);
  // In the order in which the groups are drawn, so that the arrows run on from one group into the
  // next.
  const choices = groups.flatMap((group) => group.choices);
  // With 5 wanted and 3 choices left, this is 2. Without choices it is -1: no entry is selected,
  // and Enter finds nothing to open.
  const active = Math.min(wanted, choices.length - 1);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another query also begins at its first entry
  useEffect(() => {
    // The effect runs after the new selection is in the page, so the attribute already marks the
    // right entry.
    const entry = list.current?.querySelector('[aria-selected="true"]');
    // The heading of the first entry is worth seeing, too.
    if (active <= 0) list.current?.scrollTo({ top: 0 });
    else entry?.scrollIntoView({ block: 'nearest' });
  }, [active, query]);

  // Takes undefined, too, which is what Enter passes when the list is empty.
  function open(choice: TerminalChoice | undefined) {
    if (choice?.kind === 'shell') onShell(choice.cwd, choice.label);
    else if (choice) onPick(choice.agent.id);
  }
  function press(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it and must not choose a
    // terminal.
    if (event.nativeEvent.isComposing) return;
    // Counts from the highlighted entry, not from `wanted`, which may be further down than the
    // list goes. Both ends stop; neither wraps around.
    if (event.key === 'ArrowDown') setWanted(Math.min(active + 1, choices.length - 1));
    else if (event.key === 'ArrowUp') setWanted(Math.max(active - 1, 0));
    else if (event.key === 'Enter') open(choices[active]);
    else if (event.key === 'Escape') {
      // Keeps the key from the React handlers further out, so that one Escape closes the picker
      // alone.
      event.stopPropagation();
      onClose();
    } else return;
    // Reached only by the keys handled above. The others have returned, so that letters still
    // reach the field.
    event.preventDefault();
  }

  return (
    <div className="add-terminal">
      <SearchField
        label="Search people"
        placeholder="Search people"
        role="combobox"
        aria-expanded={choices.length > 0}
        aria-controls={`${id}-list`}
        aria-activedescendant={active >= 0 ? `${id}-${active}` : undefined}
        value={query}
        onChange={(next) => {
          setQuery(next);
          // The old position would point at an unrelated entry in the new results.
          setWanted(0);
        }}
        onKeyDown={press}
      />
      <div
        ref={list}
        id={`${id}-list`}
        className="add-terminal-list"
        role="listbox"
        aria-label="Terminals"
      >
        {groups.map(({ label, choices: entries }) => (
          // biome-ignore lint/a11y/useSemanticElements: a part of a list is no field set
          <div key={label} role="group" aria-label={label}>
            <div className="group" role="presentation">
              {label}
              {entries[0]?.kind === 'person' && <span className="row-end">{entries.length}</span>}
            </div>
            {entries.map((choice) => {
              // Found by identity, which works because the flat list holds the same objects as the
              // groups. After a group of 3, the second entry of the next one has index 4. The
              // element id is built from it and has to match the field's aria-activedescendant.
              const index = choices.indexOf(choice);
              // Has to be unique within its group: the folder for a shell, the agent for a person.
              const key = choice.kind === 'shell' ? choice.cwd : choice.agent.id;
              return (
                // biome-ignore lint/a11y/useKeyWithClickEvents: the field keeps the focus and hears the keys
                <div
                  key={key}
                  id={`${id}-${index}`}
                  className="row"
                  role="option"
                  tabIndex={-1}
                  aria-selected={index === active}
                  title={choice.kind === 'shell' ? choice.cwd : undefined}
                  // Not on entering: entries that scroll under a resting pointer would take the choice.
                  onPointerMove={() => setWanted(index)}
                  onClick={() => open(choice)}
                >
                  <ChoiceWords choice={choice} isBusy={isBusy} />
                </div>
              );
            })}
          </div>
        ))}
        {choices.length === 0 && (
          <p className="add-terminal-empty" role="status">
            {query.trim() ? 'Nothing matches.' : "Everyone's terminal is open."}
          </p>
        )}
      </div>
    </div>
  );
}

/**
 * The inside of one row, for either kind of choice.
 */
function ChoiceWords({
  choice,
  isBusy,
}: Pick<AddTerminalPickerProps, 'isBusy'> & { choice: TerminalChoice }) {
  if (choice.kind === 'shell')
    return (
      <>
        <Icon name="terminal" />
        <span className="row-title">{choice.label}</span>
        <span className="row-note">new shell</span>
      </>
    );
  // Only a person is left after the return above, so the choice has an agent. The note shows the
  // skill, or the role when the skill is empty.
  const { id, name, hue, skill, role } = choice.agent;
  return (
    <>
      {isBusy(id) ? (
        <Dot tone="success" live label="At work" />
      ) : (
        <Dot color={`hsl(${hue} var(--person))`} />
      )}
      <span className="row-title">{name}</span>
      <span className="row-note">{skill || role}</span>
    </>
  );
}
