/*
 * Shows the controls that pick among states: switches, checkboxes, segmented controls and tabs.
 * The values live in Choices and go down as props, and the handlers write them back, so the
 * interactive examples really change. Some examples share a value on purpose, so that moving one
 * control shows another following it. Disabled or frozen examples get empty handlers and fixed
 * values.
 */
import { useState } from 'react';
import { Badge } from '../controls/Badge';
import { Checkbox } from '../controls/Checkbox';
import { FileIcon } from '../controls/FileIcon';
import { Segmented } from '../controls/Segmented';
import { Switch } from '../controls/Switch';
import { type Tab, Tabs } from '../controls/Tabs';
import { Section, Show } from './Section';

/**
 * The file name serves as both id and title, so names must differ: selecting and closing go by id.
 * Only chart.css carries the unsaved mark.
 */
const FILES: Tab[] = ['tides.ts', 'chart.css', 'README.md', 'stations.json'].map((title) => ({
  id: title,
  title,
  lead: <FileIcon name={title} />,
  unsaved: title === 'chart.css',
}));

export function Choices() {
  // Feeds two switches in opposite senses: "Memory" shows it and "Focus mode" its negation, so
  // turning either one on turns the other off.
  const [isOn, setOn] = useState(true);
  // One flag per file, by position: tides.ts first, chart.ts second. Changes go through
  // files.with, which returns a new array, so React sees a new value.
  const [files, setFiles] = useState([true, false]);
  const [way, setWay] = useState<'unified' | 'split' | 'edit'>('unified');
  const [mode, setMode] = useState<'editor' | 'agents'>('editor');
  // Only the first strip loses tabs on close. The narrow strip draws from FILES and keeps its
  // four, though both share the selected tab.
  const [tabs, setTabs] = useState(FILES);
  const [tab, setTab] = useState('tides.ts');
  // Three outcomes for the parent box: [true, true] gives true, [true, false] gives 'mixed',
  // [false, false] gives false. Ticking the parent then writes its new value into both places.
  const all = files.every(Boolean) || (files.some(Boolean) && 'mixed');
  return (
    <Section title="Choices">
      <Show about="Switch: acts at once">
        <Switch label="Memory" checked={isOn} onChange={setOn} />
        <Switch label="Focus mode" checked={!isOn} onChange={() => setOn(!isOn)} />
        <Switch label="Sounds" checked onChange={() => {}} className="switch focus" />
        <Switch label="Updates" checked onChange={() => {}} disabled />
      </Show>
      <Show about="Checkbox: part of a selection">
        <Checkbox label="All files" checked={all} onChange={(next) => setFiles([next, next])} />
        {['tides.ts', 'chart.ts'].map((name, place) => (
          <Checkbox
            key={name}
            label={name}
            checked={files[place] === true}
            onChange={(next) => setFiles(files.with(place, next))}
          />
        ))}
        <Checkbox label="Disabled" checked={false} onChange={() => {}} disabled />
      </Show>
      <Show about="Segmented: one of two to four">
        <Segmented
          label="How to show the change"
          options={[
            { value: 'unified', label: 'Unified' },
            { value: 'split', label: 'Split' },
            { value: 'edit', label: 'Edit' },
          ]}
          value={way}
          onChange={setWay}
        />
        <Segmented
          label="Mode"
          tabs
          options={[
            { value: 'editor', label: 'Editor' },
            { value: 'agents', label: 'Agents', end: <Badge count={2} waiting /> },
          ]}
          value={mode}
          onChange={setMode}
        />
      </Show>
      <Show about="Tabs: the unsaved dot gives way to the cross">
        <Tabs
          label="Open files"
          tabs={tabs}
          selected={tab}
          onSelect={setTab}
          onClose={(id) => setTabs(tabs.filter((other) => other.id !== id))}
        />
      </Show>
      <Show about="Too many tabs: the strip scrolls, and a menu names them all">
        <div style={{ width: 300 }}>
          <Tabs label="A narrow strip" tabs={FILES} selected={tab} onSelect={setTab} />
        </div>
      </Show>
    </Section>
  );
}
