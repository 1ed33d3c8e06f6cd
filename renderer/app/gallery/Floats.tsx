/*
 * Brings together what opens above the page: tooltip, menus, popover, dialog, confirmation,
 * command palette and toast. The tooltip, menus and popover are given their trigger, while the
 * dialog, the confirmation and the palette are opened from one shared state in Floats. Their
 * buttons set that state and close clears it. The toast takes another way: showToast is called
 * directly, and nothing about it is kept here.
 */
import { useState } from 'react';
import { Button } from '../controls/Button';
import { Confirm } from '../controls/Confirm';
import { Dialog } from '../controls/Dialog';
import { Menu } from '../controls/Menu';
import { Menubar } from '../controls/Menubar';
import type { MenuEntries } from '../controls/MenuRows';
import { Popover } from '../controls/Popover';
import { QuickPick } from '../controls/QuickPick';
import { TextArea } from '../controls/TextArea';
import { TextField } from '../controls/TextField';
import { showToast } from '../controls/Toasts';
import { Tooltip } from '../controls/Tooltip';
import { Section, Show } from './Section';

/**
 * Used twice, by the "Git actions" menu and by the Git entry of the menubar, so an edit shows in
 * both. The entries cover the different forms a row can take: the bare string 'line' between
 * groups, a disabled that carries its reason as text, a nested items list, a dangerous entry and a
 * checked one.
 */
const GIT: MenuEntries = [
  { label: 'Commit or push', icon: 'commit', keys: '⇧⌘C' },
  { label: 'Commit with AI', icon: 'star' },
  'line',
  { label: 'Push 2 commits', icon: 'arrow-up' },
  { label: 'Create PR', icon: 'pull', disabled: 'Push the branch first' },
  {
    label: 'Stashes',
    icon: 'archive',
    items: [{ label: 'Stash changes' }, { label: 'Drop stash', danger: true }],
  },
  { label: 'Fetch by itself', icon: 'refresh', checked: true },
];
/**
 * Only the title is searched; group, hint and meta are not. Typing "settings" therefore finds
 * nothing, although "Appearance" belongs to that group.
 */
const COMMANDS = [
  { id: 'stage', title: 'Stage All Changes', group: 'Git' },
  { id: 'pull', title: 'Pull', group: 'Git' },
  { id: 'panel', title: 'Toggle Side Panel', group: 'View', meta: '⇧⌘B' },
  { id: 'pane:appearance', title: 'Appearance', group: 'Settings', hint: 'Settings › Workspace' },
];

export function Floats() {
  // One value for three floats, so no two of them can be open together; undefined means that none
  // is. The dialog and the confirmation stay in the tree and get an open flag, whereas the palette
  // is mounted only while its name is set.
  const [shown, setShown] = useState<'dialog' | 'question' | 'palette'>();
  // Kept outside the dialog, and both of its buttons only close it, so typed text is still there
  // when the dialog opens again.
  const [name, setName] = useState('dev server');
  // Lives here because the rows, the empty label and the result count are all worked out from it.
  // Closing does not clear it, so it outlasts the palette's unmounting.
  const [query, setQuery] = useState('');
  // The one way back to nothing open: Cancel, Rename, both answers of the confirmation and the
  // palette's onClose all lead here.
  const close = () => setShown(undefined);
  // Both sides are lowercased, so case does not matter. An empty query is part of every title and
  // keeps all four rows; "pull" leaves one, which the count label gives as "1 result", and "p"
  // leaves three.
  const rows = COMMANDS.filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()));
  return (
    <Section title="Floats">
      <Show about="Tooltip after 350 ms; menus, and a menubar where no system draws it">
        <Tooltip label="Context 34% full" detail={['68k tokens — provider-reported']} keys="⌘I">
          <Button kind="quiet">With a tooltip</Button>
        </Tooltip>
        <Menu trigger={<Button icon="branch">Git actions</Button>} items={GIT} />
        <Menubar
          label="Application"
          menus={[
            { label: 'File', items: [{ label: 'Open Folder…', keys: '⌘O' }] },
            { label: 'Git', items: GIT },
          ]}
        />
      </Show>
      <Show about="A popover opens 8 px from its button; a dialog has its primary button last">
        <Popover label="Commit changes" trigger={<Button icon="commit">offline-week</Button>}>
          {(done) => (
            <>
              <TextArea
                label="Commit message"
                labelHidden
                value="Keep the last seven days on the device"
                onChange={() => {}}
              />
              <div className="actions">
                <span className="label">⌘↵ commits and pushes</span>
                <Button small kind="primary" onClick={done}>
                  Commit
                </Button>
              </div>
            </>
          )}
        </Popover>
        <Button onClick={() => setShown('dialog')}>Rename shell…</Button>
        <Button kind="danger" onClick={() => setShown('question')}>
          Discard 3 files…
        </Button>
        <Button icon="command" onClick={() => setShown('palette')}>
          Command palette
        </Button>
        <Button
          icon="bell"
          onClick={() =>
            showToast({
              tone: 'warn',
              icon: 'bell',
              text: 'Maya has a question about TIDE-44.',
              action: { label: 'Answer', onSelect: () => {} },
            })
          }
        >
          Toast
        </Button>
      </Show>
      <Dialog
        open={shown === 'dialog'}
        onClose={close}
        title="Rename shell"
        actions={
          <>
            <Button onClick={close}>Cancel</Button>
            <Button kind="primary" onClick={close}>
              Rename
            </Button>
          </>
        }
      >
        <TextField label="Name" value={name} onChange={setName} />
      </Dialog>
      <Confirm
        open={shown === 'question'}
        danger
        title="Discard 3 files?"
        action="Discard 3"
        onConfirm={close}
        onCancel={close}
      >
        1 of them is untracked and is deleted outright — git has no copy.
      </Confirm>
      {shown === 'palette' && (
        <QuickPick
          label="Run a command, go somewhere"
          rows={rows}
          query={query}
          onQueryChange={setQuery}
          emptyLabel={`No command matches “${query}”.`}
          countLabel={rows.length === 1 ? '1 result' : `${rows.length} results`}
          onSelect={() => {}}
          onClose={close}
        />
      )}
    </Section>
  );
}
