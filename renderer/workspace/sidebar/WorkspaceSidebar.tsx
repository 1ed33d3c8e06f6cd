import { type DragEvent, useState } from 'react';
import { AccountMenu } from '../../account/AccountMenu';
import { Button } from '../../app/controls/Button';
import { Lamp } from '../../app/controls/Dot';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted } from '../../app/format';
import { HqRail } from '../../hq/feature';
import { MemoryRail } from '../../memory/feature';
import type { ShellActions, Shells } from '../shells/useShellSurface';
import { setDragGhost } from '../splits/dragGhost';
import { PANE_MIME } from '../splits/paneLayout';
import { surfaceHasNoSearch, type WorkspaceSurface } from '../surfaces';
import { NEW_ITEM_DRAG_ID, TERMINAL_DRAG_MIME } from '../terminal/shellDrags';
import { UsagePanel } from '../widgets/UsagePanel';
import { ShellList } from './ShellList';
import './WorkspaceSidebar.css';

export const NO_CHATS = 'Chats are not part of this version yet.';

interface WorkspaceSidebarProps {
  surface: WorkspaceSurface;
  setSurface: (surface: WorkspaceSurface) => void;
  shells: Shells;
  actions: ShellActions;
  questions: ReadonlyMap<string, string>;
  finishedUnseen: ReadonlySet<string>;
  /** Opens the picker of the surface. */
  onSearch: () => void;
  onNew: () => void;
}

/** What the surface can show, and the way to more of it. */
export function WorkspaceSidebar(props: WorkspaceSidebarProps) {
  const { surface, setSurface, shells, actions, questions, finishedUnseen } = props;
  const [isTarget, setTarget] = useState(false);
  const isTerminal = surface === 'terminal';
  const isChat = surface === 'chat';

  /** A pane that is dragged off the surface leaves it here; its shell goes on. */
  const isPaneDrag = ({ dataTransfer: { types } }: DragEvent) =>
    isTerminal && types.includes(PANE_MIME) && types.includes(TERMINAL_DRAG_MIME);
  const paneDrops = {
    onDragOver(event: DragEvent) {
      if (!isPaneDrag(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
      setTarget(true);
    },
    onDragLeave(event: DragEvent) {
      const to = event.relatedTarget;
      if (!(to instanceof Node && event.currentTarget.contains(to))) setTarget(false);
    },
    onDrop(event: DragEvent) {
      setTarget(false);
      if (!isPaneDrag(event)) return;
      event.preventDefault();
      actions.closePane(event.dataTransfer.getData(TERMINAL_DRAG_MIME));
    },
  };

  return (
    <>
      {surface !== 'agents' && (
        <SurfaceSwitch {...{ surface, setSurface }} waiting={questions.size} />
      )}
      {!surfaceHasNoSearch(surface) && (
        <div className="sidebar-new">
          <Button
            kind="quiet"
            icon="plus"
            unavailable={isChat && NO_CHATS}
            draggable={isTerminal}
            onDragStart={(event) => {
              event.dataTransfer.setData(TERMINAL_DRAG_MIME, NEW_ITEM_DRAG_ID);
              event.dataTransfer.effectAllowed = 'copyMove';
              setDragGhost(event, 'New shell');
            }}
            onClick={props.onNew}
          >
            {isTerminal ? 'New shell' : 'New chat'}
          </Button>
          <IconButton
            icon="search"
            label={isTerminal ? 'Find a shell' : 'Search chats'}
            keys="⌘P"
            unavailable={isChat && NO_CHATS}
            onClick={props.onSearch}
          />
        </div>
      )}
      <div className="sidebar-list" data-drop={isTarget || undefined} {...paneDrops}>
        {isTerminal && <ShellList {...{ shells, actions, questions, finishedUnseen }} />}
        {isChat && <Empty>{NO_CHATS}</Empty>}
        {surface === 'memory' && <MemoryRail projectPath={actions.projectPath} />}
        {surface === 'agents' && <HqRail />}
      </div>
      <div className="sidebar-foot">
        <UsagePanel />
        <AccountMenu variant="full" placement="up" />
      </div>
    </>
  );
}

interface SurfaceSwitchProps extends Pick<WorkspaceSidebarProps, 'surface' | 'setSurface'> {
  /** Shells that ask something. */
  waiting: number;
}

function SurfaceSwitch({ surface, setSurface, waiting }: SurfaceSwitchProps) {
  const asks = `${counted(waiting, 'shell')} waiting for you`;
  const button = (value: 'chat' | 'terminal', label: string, tip: string, keys: string) => (
    <Tooltip label={tip} keys={keys}>
      <button type="button" aria-pressed={surface === value} onClick={() => setSurface(value)}>
        {label}
        {value === 'terminal' && waiting > 0 && surface !== 'terminal' && <Lamp label={asks} />}
      </button>
    </Tooltip>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
    <div className="segmented segmented-wide" role="group" aria-label="Surface">
      {button('chat', 'Chat', 'Chat', '⌘⇧←')}
      {button('terminal', 'Terminal', waiting > 0 ? asks : 'Terminal', '⌘⇧→')}
    </div>
  );
}
