/*
 * Creates the 3D office inside a host element, feeds it from the store and settings, and takes it
 * down when the component goes. The first effect builds the scene and puts it into state; the
 * render that follows lets the other effects pass on visibility, covered area, settings and
 * company. Requests from elsewhere to look at a room or person are served once a scene exists, and
 * are remembered outside the component so that a later floor does not repeat them.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { startPeople } from '../office/people/startPeople';
import { projectAreaId } from '../office/plan/officePlan';
import type { Presence } from '../office/scene/officePeople';
import {
  type Covered,
  createOfficeScene,
  type OfficeScene,
  type TagAnchor,
} from '../office/scene/officeScene';
import type { PickResult } from '../office/scene/picking';
import { showAgentMenu, showProjectMenu } from '../screen/contextMenus';
import { useOfficeSettings } from '../settings/officeSettings';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHqField } from '../store/useHq';
import type { ScreenPoint } from '../store/windows';
import type { FloorProblem } from './NoFloor';

interface SceneOptions {
  readonly isVisible: boolean;
  readonly covered: Covered;
  readonly presence: ReadonlyMap<string, Presence>;
  readonly onHover: (agentId: string | null) => void;
  readonly onFrame: (anchors: readonly TagAnchor[]) => void;
  readonly onProblem: (problem: FloorProblem) => void;
}

/**
 * The store is read at the moment of the click, so the menu gets the current agent or grant. A
 * pick that matches neither, such as an area without a granted project, opens nothing.
 */
function showMenuOf(pick: PickResult): void {
  const { roster, company } = getHqState();
  const agent = pick.kind === 'agent' && roster.find(({ id }) => id === pick.id);
  const grant =
    pick.kind === 'area' && company.grants.find(({ projectId }) => projectId === pick.projectId);
  if (agent) void showAgentMenu(agent);
  else if (grant) void showProjectMenu(grant);
}

/**
 * The requests to show a room or a person that a floor has served. They also come while the board is shown, and then
 * the floor serves them as soon as it stands.
 */
const served = { area: 0, follow: 0 };

/** The live office in `host`, kept up with the company. */
export function useOfficeScene(host: RefObject<HTMLElement | null>, options: SceneOptions) {
  const { isVisible, presence, covered } = options;
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const settings = useOfficeSettings();
  const [scene, setScene] = useState<OfficeScene>();
  /** Of what has been built last. */
  const [isWhole, setWhole] = useState<boolean>();

  // Effect events call the newest handlers without being dependencies, so a new handler from the
  // parent does not tear down the scene and build it again.
  const onHover = useEffectEvent(options.onHover);
  const onFrame = useEffectEvent(options.onFrame);
  const onProblem = useEffectEvent(options.onProblem);
  useEffect(() => {
    const element = host.current;
    if (!element) return;
    const listening = new AbortController();
    // Where the pointer last went down, in window coordinates, handed along when an agent is
    // picked.
    let pressed: ScreenPoint | undefined;
    let live: OfficeScene;
    try {
      live = createOfficeScene(
        element,
        {
          onPick(pick) {
            if (pick.kind === 'agent') hqActions.selectAgent(pick.id, pressed);
            else if (pick.kind === 'area') live.focus(pick.id);
          },
          onHover: (agentId) => onHover(agentId),
          onFrame: (anchors) => onFrame(anchors),
          onContextLost: () => onProblem('lost'),
        },
        startPeople,
      );
    } catch (error) {
      // Nothing has been registered at this point, so the effect can end without a cleanup.
      console.warn('[hq] the 3D floor could not start', error);
      onProblem('none');
      return;
    }
    // The capture phase runs on the way down to the canvas, so the position is noted before
    // listeners on the canvas itself see the press.
    element.addEventListener(
      'pointerdown',
      ({ clientX: x, clientY: y }) => {
        pressed = { x, y };
      },
      { capture: true, signal: listening.signal },
    );
    element.addEventListener(
      'contextmenu',
      (event) => {
        // Other elements inside the host keep their own context menu.
        if (!(event.target instanceof HTMLCanvasElement)) return;
        event.preventDefault();
        // The pick wants coordinates from the corner of the canvas, while the event counts from
        // the window.
        const { left, top } = event.target.getBoundingClientRect();
        showMenuOf(live.pick(event.clientX - left, event.clientY - top));
      },
      { signal: listening.signal },
    );
    // For the console of the page.
    Object.assign(window, { __hqWorld: live });
    setScene(live);
    return () => {
      // One abort removes both listeners.
      listening.abort();
      live.dispose();
      Object.assign(window, { __hqWorld: undefined });
    };
  }, [host]);

  useEffect(() => scene?.setActive(isVisible), [scene, isVisible]);
  useEffect(() => scene?.setCovered(covered), [scene, covered]);
  useEffect(() => scene?.setSettings(settings), [scene, settings]);
  useEffect(() => {
    if (!scene) return;
    // The scene builds one company after the other, so the newest answer comes last.
    void scene.update(company, roster, presence).then(setWhole);
  }, [scene, company, roster, presence]);

  useRequests(scene);
  // isWhole stays true while nothing is known yet and turns false only when an update has said so.
  return { scene, isBuilt: isWhole !== undefined, isWhole: isWhole !== false };
}

/** Shows what the rest of the company's screen asks for. */
function useRequests(scene: OfficeScene | undefined) {
  const areaFocus = useHqField((hq) => hq.areaFocus);
  const floorFollow = useHqField((hq) => hq.floorFollow);
  const project = useHqField((hq) => hq.selectedProject);
  // Starts with the project already selected, so opening the floor does not move the view. A
  // selection made before the scene stands still differs from it and is shown then.
  const knownProject = useRef(project);
  useEffect(() => {
    if (!scene || project === knownProject.current) return;
    knownProject.current = project;
    if (project) scene.focus(projectAreaId(project));
  }, [scene, project]);
  useEffect(() => {
    // The number tells requests apart, so asking for the same room twice moves the view twice.
    if (!scene || areaFocus.n === served.area) return;
    served.area = areaFocus.n;
    if (areaFocus.n > 0) scene.focus(areaFocus.id ?? undefined);
  }, [scene, areaFocus]);
  // Effects run in the order they are written, so when several requests are waiting, following a
  // person is applied last.
  useEffect(() => {
    if (!scene || floorFollow.n === served.follow) return;
    served.follow = floorFollow.n;
    if (floorFollow.n > 0) scene.follow(floorFollow.id);
  }, [scene, floorFollow]);
}
