/*
 * Fills the general item sidebar with the project's shells. The list keeps the shared shell
 * actions except for showing and creating, which go through goTo and createInFront, as does the
 * button for a new shell.
 */
import { useProjectShells } from '../shells/shellsContext';
import { TERMINAL_DRAG_MIME } from '../terminal/shellDrags';
import { ItemSidebar } from './ItemSidebar';
import { ShellList } from './ShellList';

export function ShellSidebar() {
  const { shells, actions, questions, finishedUnseen, goTo, createInFront } = useProjectShells();
  return (
    <ItemSidebar
      newLabel="New shell"
      searchLabel="Find a shell"
      dragType={TERMINAL_DRAG_MIME}
      onNew={() => createInFront()}
      onTakeOut={actions.closePane}
    >
      <ShellList
        {...{ shells, questions, finishedUnseen }}
        actions={{ ...actions, show: goTo, create: createInFront }}
      />
    </ItemSidebar>
  );
}
