/*
 * Gathers the fields for typing and choosing: text field, search, select, picker and text area.
 * Fields holds the current values and passes each one down with its setter, while the frozen
 * examples have a constant value and an empty handler. The option lists differ greatly in length,
 * which is what separates the select from the picker here. Fixed widths on the wrappers keep the
 * examples from depending on the room around them.
 */
import { useState } from 'react';
import { Picker, type PickerOption } from '../controls/Picker';
import { SearchField } from '../controls/SearchField';
import { Select } from '../controls/Select';
import { TextArea } from '../controls/TextArea';
import { TextField } from '../controls/TextField';
import { Section, Show } from './Section';

/**
 * Two local branches and 2,000 generated ones, origin/tide-0 to origin/tide-1999, make 2,002
 * options. Built once when the module loads, so typing in a field does not build them again.
 * Options of one group stand together, and the values are all different.
 */
const BRANCHES: PickerOption[] = [
  { value: 'main', label: 'main', icon: 'branch', note: 'default', group: 'Here' },
  { value: 'offline-week', label: 'offline-week', icon: 'branch', group: 'Here' },
  ...Array.from({ length: 2000 }, (_none, place) => ({
    value: `origin/tide-${place}`,
    label: `origin/tide-${place}`,
    group: 'On the server',
  })),
];

export function Fields() {
  // Starts as the taken name, so the error is on show from the first draw and goes away with the
  // first edit.
  const [name, setName] = useState('tide tables');
  const [message, setMessage] = useState('');
  const [query, setQuery] = useState('reader');
  // The union matches the values of the select's options; a new project needs an entry in both
  // places.
  const [project, setProject] = useState<'all' | 'tidebook'>('all');
  // Must equal the value of an entry in BRANCHES; this one is the second local branch.
  const [branch, setBranch] = useState('offline-week');
  // An exact comparison, so "Tide tables" or a trailing space counts as free. When false, the
  // error prop receives false instead of a text.
  const isTaken = name === 'tide tables';
  return (
    <Section title="Fields">
      <Show about="Text field: the fault stands below, in the words of the person">
        <TextField
          label="Name"
          value={name}
          onChange={setName}
          placeholder="my-project"
          error={isTaken && '"tide tables" already exists in this folder'}
          style={{ width: 260 }}
        />
        <TextField
          label="Focus"
          value="tide-tables"
          onChange={() => {}}
          className="focus"
          hint="Letters and hyphens"
        />
        <TextField label="Disabled" value="main" onChange={() => {}} disabled />
      </Show>
      <Show about="Search: Escape empties it first">
        <div style={{ width: 220 }}>
          <SearchField
            label="Search projects"
            value=""
            onChange={() => {}}
            placeholder="Search 14 projects"
            keys="⌘K"
          />
        </div>
        <div style={{ width: 220 }}>
          <SearchField label="Search chats" value={query} onChange={setQuery} className="focus" />
        </div>
      </Show>
      <Show about="Select for a short list, picker for a long one">
        <div style={{ width: 160 }}>
          <Select
            label="Project"
            labelHidden
            options={[
              { value: 'all', label: 'All projects' },
              { value: 'tidebook', label: 'tidebook' },
            ]}
            value={project}
            onChange={setProject}
          />
        </div>
        <div style={{ width: 200 }}>
          <Picker label="Branch" options={BRANCHES} value={branch} onChange={setBranch} />
        </div>
      </Show>
      <Show about="Text area: grows with its text">
        <div style={{ width: 452 }}>
          <TextArea
            label="Commit message"
            labelHidden
            value={message}
            onChange={setMessage}
            placeholder="Commit message — or press Generate"
          />
        </div>
      </Show>
    </Section>
  );
}
