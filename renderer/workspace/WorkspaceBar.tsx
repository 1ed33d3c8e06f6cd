/*
 * Puts the workspace's buttons into the two slots of the window's top bar. It keeps no state of
 * its own: pressed states and labels come from props and two stores, and clicks leave as callbacks
 * or app commands. The search, palette and assistant buttons are built once and placed in either
 * the compact or the wide layout.
 */
import { UpdateChip } from '../account/feature';
import { AppModeSwitch } from '../app/AppModeSwitch';
import { dispatchAppCommand } from '../app/commandBus';
import { Button } from '../app/controls/Button';
import { Lamp } from '../app/controls/Dot';
import { Icon } from '../app/controls/Icon';
import { IconButton } from '../app/controls/IconButton';
import type { Surface } from '../app/features/feature';
import { formatShortcut } from '../app/shortcuts';
import { useStore, useStorePart } from '../app/store';
import { askingProjects } from '../app/topbar/askingProjects';
import { TopBarEnd, TopBarStart } from '../app/topbar/slots';
import { voiceCall } from '../assistant/voice/voiceCall';
import { RunProjectButton } from './runner/RunProjectButton';
import { SURFACES } from './surfaces';
import { PresenceChip } from './widgets/PresenceChip';
import './WorkspaceBar.css';

interface WorkspaceBarProps {
  /**
   * Also decides which buttons exist: without a `picker` there is no search, and a surface chosen
   * in the mode switch has no panel button.
   */
  surface: Surface;
  isCompact: boolean;
  isSidebarOpen: boolean;
  isPanelShown: boolean;
  assistantOpen: boolean;
  projectPath: string;
  /**
   * Undefined or empty shows as "Projects" in the compact layout; the wide layout does not use it.
   */
  projectName: string | undefined;
  onToggleSidebar: () => void;
  onToggleAssistant: () => void;
  /**
   * Is also called with the id of the surface already shown. The caller turns that second press
   * into the way back, which is why the button then reads "Back to work".
   */
  onChoose: (surfaceId: string) => void;
  onTogglePanel: () => void;
  /**
   * Called from the compact layout alone, where the project name is a button that opens the list.
   */
  onOpenProjects: () => void;
}

/** The controls that the workspace adds to the window's top bar, before and after the projects. */
export function WorkspaceBar(props: WorkspaceBarProps) {
  const { surface, isCompact, isSidebarOpen, isPanelShown, assistantOpen, projectPath } = props;
  // Such a surface shows its own title instead of the project button in the compact layout, and
  // drops the panel button in the wide one.
  const hasWholeWindow = surface.chosenIn === 'mode switch';
  const isInCall = useStorePart(voiceCall, ({ voice }) => voice.active);
  // Read up here although just the compact layout shows the lamp: hooks must run in the same order
  // on each render, so none may follow the early return below.
  const isAskedElsewhere = useStore(askingProjects).length > 0;
  // Without a picker this is undefined, and React draws nothing in its place.
  const search = surface.picker && (
    <IconButton
      icon="search"
      label="Go to file, shell or chat"
      keys="⌘P"
      onClick={() => dispatchAppCommand('surface.search')}
    />
  );
  const palette = (
    <IconButton
      icon="command"
      label="Command palette"
      keys="⇧⌘P"
      onClick={() => dispatchAppCommand('project.commandPalette')}
    />
  );
  // The call mark does not depend on `assistantOpen`, so a running call can still be seen on the
  // button while the assistant is hidden.
  const assistant = (
    <IconButton
      icon="star"
      label={assistantOpen ? 'Hide assistant' : 'Assistant'}
      keys="⇧⌘A"
      pressed={assistantOpen}
      className={isInCall ? 'workspace-in-call' : undefined}
      onClick={props.onToggleAssistant}
    />
  );
  // The small screen leaves out the mode switch, the run button, the chips, the top bar surfaces
  // and the panel button. The sidebar button is named after the surface's list, or "Chats" if it
  // has no title.
  if (isCompact)
    return (
      <>
        <TopBarStart>
          <IconButton
            icon="sidebar"
            label={surface.listTitle ?? 'Chats'}
            pressed={isSidebarOpen}
            onClick={props.onToggleSidebar}
          />
          {hasWholeWindow ? (
            <b className="workspace-title">{surface.title}</b>
          ) : (
            <Button
              kind="quiet"
              className="workspace-title"
              aria-haspopup="dialog"
              onClick={props.onOpenProjects}
            >
              <span className="cut">{props.projectName || 'Projects'}</span>
              {isAskedElsewhere && <Lamp label="A shell of another project waits for you" />}
              <Icon name="down" />
            </Button>
          )}
        </TopBarStart>
        <TopBarEnd>
          {search}
          {palette}
          {assistant}
        </TopBarEnd>
      </>
    );
  // The surface buttons come from `SURFACES`, in its order, so a new entry with `chosenIn: 'top
  // bar'` gets its button here without a change to this component.
  return (
    <>
      <TopBarStart>
        <IconButton
          icon="sidebar"
          label={isSidebarOpen ? 'Hide sidebar' : 'Show sidebar'}
          keys="⌘B"
          pressed={isSidebarOpen}
          onClick={props.onToggleSidebar}
        />
        <AppModeSwitch />
      </TopBarStart>
      <TopBarEnd>
        <PresenceChip />
        <UpdateChip />
        <RunProjectButton projectPath={projectPath} />
        {search}
        {palette}
        {assistant}
        {SURFACES.filter(({ chosenIn }) => chosenIn === 'top bar').map(
          ({ id, title, icon, keys }) => (
            <IconButton
              key={id}
              icon={icon}
              label={surface.id === id ? 'Back to work' : title}
              keys={keys && formatShortcut(keys)}
              pressed={surface.id === id}
              onClick={() => props.onChoose(id)}
            />
          ),
        )}
        {!hasWholeWindow && (
          <IconButton
            icon="panel"
            label={isPanelShown ? 'Hide side panel' : 'Show side panel'}
            keys="⇧⌘B"
            pressed={isPanelShown}
            onClick={props.onTogglePanel}
          />
        )}
      </TopBarEnd>
    </>
  );
}
