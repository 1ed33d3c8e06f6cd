import { AccountMenu } from '../../account/AccountMenu';
import { Lamp } from '../../app/controls/Dot';
import { Tooltip } from '../../app/controls/Tooltip';
import type { Surface, SurfaceProps } from '../../app/features/feature';
import { formatShortcut } from '../../app/shortcuts';
import { SURFACES } from '../surfaces';
import { UsagePanel } from '../widgets/UsagePanel';
import './WorkspaceSidebar.css';

interface WorkspaceSidebarProps extends Omit<SurfaceProps, 'visible'> {
  surface: Surface;
  onShow: (surfaceId: string) => void;
  asking: AskingSurfaces;
}
/** What waits for the user on a surface: "2 shells waiting for you". */
export type AskingSurfaces = Readonly<Record<string, string | undefined>>;

/** The list of the surface that is shown, and the switch to the other surfaces. */
export function WorkspaceSidebar({ surface, onShow, asking, ...project }: WorkspaceSidebarProps) {
  const { sidebar: SurfaceList } = surface;
  return (
    <>
      {surface.chosenIn !== 'mode switch' && <SurfaceSwitch {...{ surface, onShow, asking }} />}
      <SurfaceList {...project} visible />
      <div className="sidebar-foot">
        <UsagePanel />
        <AccountMenu variant="full" placement="up" />
      </div>
    </>
  );
}

type SurfaceSwitchProps = Pick<WorkspaceSidebarProps, 'surface' | 'onShow' | 'asking'>;

const SurfaceSwitch = ({ surface, onShow, asking }: SurfaceSwitchProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
  <div className="segmented segmented-wide" role="group" aria-label="Surface">
    {SURFACES.filter(({ chosenIn }) => chosenIn === 'sidebar').map(({ id, title, keys }) => (
      <Tooltip key={id} label={asking[id] ?? title} keys={keys && formatShortcut(keys)}>
        <button type="button" aria-pressed={surface.id === id} onClick={() => onShow(id)}>
          {title}
          {asking[id] && surface.id !== id && <Lamp label={asking[id]} />}
        </button>
      </Tooltip>
    ))}
  </div>
);
