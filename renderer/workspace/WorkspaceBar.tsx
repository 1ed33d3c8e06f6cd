import { UpdateChip } from '../account/feature';
import { AppModeSwitch } from '../app/AppModeSwitch';
import { dispatchAppCommand } from '../app/commandBus';
import { Button } from '../app/controls/Button';
import { Lamp } from '../app/controls/Dot';
import { Icon } from '../app/controls/Icon';
import { IconButton } from '../app/controls/IconButton';
import { useStore } from '../app/store';
import { askingProjects } from '../app/topbar/askingProjects';
import { TopBarEnd, TopBarStart } from '../app/topbar/slots';
import { RunProjectButton } from './runner/RunProjectButton';
import { NO_CHATS } from './sidebar/WorkspaceSidebar';
import { surfaceHasNoSearch, type WorkspaceSurface } from './surfaces';
import { PresenceChip } from './widgets/PresenceChip';
import './WorkspaceBar.css';

interface WorkspaceBarProps {
  surface: WorkspaceSurface;
  isCompact: boolean;
  isSidebarOpen: boolean;
  isPanelShown: boolean;
  assistantOpen: boolean;
  projectPath: string;
  projectName: string | undefined;
  onToggleSidebar: () => void;
  onToggleAssistant: () => void;
  onToggleMemory: () => void;
  onTogglePanel: () => void;
  onOpenProjects: () => void;
}

/** What the workspace puts into the window's top bar, before and after the projects. */
export function WorkspaceBar(props: WorkspaceBarProps) {
  const { surface, isCompact, isSidebarOpen, isPanelShown, assistantOpen, projectPath } = props;
  const isAskedElsewhere = useStore(askingProjects).length > 0;
  const search = !surfaceHasNoSearch(surface) && (
    <IconButton
      icon="search"
      label="Go to file, shell or chat"
      keys="⌘P"
      unavailable={surface === 'chat' && NO_CHATS}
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
  if (isCompact)
    return (
      <>
        <TopBarStart>
          <IconButton
            icon="sidebar"
            label={surface === 'terminal' ? 'Shells' : 'Chats'}
            pressed={isSidebarOpen}
            onClick={props.onToggleSidebar}
          />
          {surface === 'agents' ? (
            <b className="workspace-place">Agents</b>
          ) : (
            <Button
              kind="quiet"
              className="workspace-place"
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
        </TopBarEnd>
      </>
    );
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
        <IconButton
          icon="star"
          label={assistantOpen ? 'Hide assistant' : 'Assistant'}
          keys="⇧⌘A"
          pressed={assistantOpen}
          onClick={props.onToggleAssistant}
        />
        <IconButton
          icon="memory"
          label={surface === 'memory' ? 'Back to work' : 'Memory'}
          keys="⇧⌘M"
          pressed={surface === 'memory'}
          onClick={props.onToggleMemory}
        />
        <IconButton
          icon="panel"
          label={isPanelShown ? 'Hide side panel' : 'Show side panel'}
          keys="⇧⌘B"
          pressed={isPanelShown}
          unavailable={surface === 'agents' && 'The company has no side panel yet'}
          onClick={props.onTogglePanel}
        />
      </TopBarEnd>
    </>
  );
}
