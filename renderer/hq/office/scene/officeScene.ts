/*
 * Draws the office into a canvas inside the host and keeps it in step with the company's data, the
 * settings and the pointer. `update` plans the floor and queues a rebuild, which swaps only the
 * shell and areas whose keys changed and then places the people. The frame loop glides the camera,
 * steps the animations, renders and reports the tag anchors. `view` is what the camera shows now
 * and `goal` where it glides to, while `following` and `isMovedByUser` decide whether it may be
 * framed automatically. `plan` and `areas` change only inside the queue, so builds cannot overlap.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import {
  type Mesh,
  NeutralToneMapping,
  PCFShadowMap,
  Scene,
  SRGBColorSpace,
  Vector3,
  WebGLRenderer,
} from 'three';
import type { EffectComposer } from 'three/examples/jsm/postprocessing/EffectComposer.js';
import { OFFICE_SETTINGS_DEFAULTS, type OfficeSettings } from '../../settings/officeSettings';
import { type AreaRect, type OfficePlan, planOffice } from '../plan/officePlan';
import { areaBuildKey } from '../plan/planQueries';
import { createAppearing } from './appearing';
import { type BuiltArea, buildArea } from './buildArea';
import { buildShell, type Shell, shellKeyOf } from './buildShell';
import { createFrameLoop } from './frameLoop';
import { createHighlight } from './highlight';
import { joinMeshes } from './joinMeshes';
import { release } from './meshes';
import { composeOffice } from './occlusion';
import {
  createOfficeCamera,
  type FloorBox,
  frameBox,
  isSeenFromBehind,
  NEAREST_SPAN,
  type View,
  WIDEST_SPAN,
} from './officeCamera';
import { createOfficeLights } from './officeLights';
import type { PeopledFloor, Presence, StartPeople } from './officePeople';
import { createPicking, type PickResult } from './picking';
import { bindPointer } from './pointerInput';
import { gpuTier, type Quality } from './webgl';

/** Where the tag of a figure belongs, in pixels from the host's corner. */
export interface TagAnchor {
  readonly id: string;
  readonly x: number;
  readonly y: number;
  /**
   * On screen, and the view is also near enough for tags.
   */
  readonly visible: boolean;
  readonly onScreen: boolean;
}
interface FloorHandlers {
  readonly onPick: (pick: PickResult) => void;
  readonly onHover: (agentId: string | null) => void;
  readonly onFrame: (anchors: readonly TagAnchor[]) => void;
  /** The scene has stopped for good. */
  readonly onContextLost: () => void;
}

/** How much of the picture's edges something else covers, in pixels. */
export interface Covered {
  readonly left: number;
  readonly bottom: number;
}

const WALL = 0.1;
const FIRST_VIEW: View = { span: 6, cx: 4, cz: 4 };
const PERSON_SPAN = 3.4;
/**
 * Metres of half the visible height, measured on the uncovered part of the picture.
 */
const TAGS_HIDE_AT = 12;
const RESIZE_MS = 120;
const PLATE_TURN = Math.PI;
const prefersStill = matchMedia('(prefers-reduced-motion: reduce)').matches;

/** The live office. It draws what `update` tells, and `dispose` gives everything back. */
export function createOfficeScene(
  host: HTMLElement,
  handlers: FloorHandlers,
  startPeople: StartPeople,
) {
  let quality: Quality = gpuTier();
  // Antialiasing is fixed when the context is created, so a later step down in quality leaves it
  // as it is.
  const renderer = new WebGLRenderer({
    antialias: quality !== 'bare',
    powerPreference: 'high-performance',
  });
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = NeutralToneMapping;
  renderer.shadowMap.type = PCFShadowMap;
  // Shadows are drawn again only when `needsUpdate` is set, which the loop does for `isShadowOld`
  // or when it asks for it. Whatever changes a caster or the light without the loop's knowledge
  // must set `isShadowOld`.
  renderer.shadowMap.autoUpdate = false;
  const canvas = renderer.domElement;
  canvas.className = 'hq3d-canvas';
  host.prepend(canvas);

  const scene = new Scene();
  const lights = createOfficeLights(scene, renderer);
  const eye = createOfficeCamera();
  const people = startPeople(scene);
  const appearing = createAppearing();
  const highlight = createHighlight(scene);
  let composer: EffectComposer | undefined;

  let settings: OfficeSettings = OFFICE_SETTINGS_DEFAULTS;
  // The latest data from `update`, kept so that a change of settings can plan or place again
  // without the caller.
  let inputs: Pick<PeopledFloor, 'company' | 'roster' | 'presence'> | undefined;
  let plan: OfficePlan | undefined;
  let shell: (Shell & { readonly key: string }) | undefined;
  // By area id. The key tells what an area was built from, and an empty one makes the next rebuild
  // try again.
  const areas = new Map<string, BuiltArea & { readonly key: string }>();
  // The tail of the queue: new work is chained to it.
  let building = Promise.resolve(true);
  // Turns true after the first rebuild has placed the people. Until then people are put in place
  // as for the first time and rooms do not animate in.
  let isBuilt = false;
  let isEveryoneDrawn = true;
  let isDisposed = false;

  // CSS pixels of the host, and 0 while it has no layout.
  let size = { w: 0, h: 0 };
  let turn = 0;
  let view = FIRST_VIEW;
  let goal: View | undefined;
  let following: { readonly id: string; readonly span: number } | undefined;
  let isMovedByUser = false;
  // Undefined stands for the whole floor.
  let lastFocus: string | undefined;
  let covered: Covered = { left: 0, bottom: 0 };
  let isShadowOld = true;

  const isStill = () =>
    prefersStill || settings.motion === 'reduced' || settings.pace === 'instant';
  const aspect = () => Math.max(1, size.w) / Math.max(1, size.h);
  const picking = createPicking(eye, () => people.figures());

  // Has to run after each change of `view`, `turn` or `size`, because the camera, the name plates
  // and the sun's shadow square all depend on them.
  function placeCamera() {
    eye.place(view, turn, size);
    for (const plate of shell?.plates ?? []) turnPlate(plate, turn);
    if (lights.follow(view, aspect())) isShadowOld = true;
  }
  function setView(next: View) {
    view = next;
    placeCamera();
  }
  // The user takes over: gliding and following end, and automatic framing waits until `focus` or
  // `follow` clears the flag.
  function letGo() {
    goal = undefined;
    following = undefined;
    isMovedByUser = true;
  }

  function applyQuality() {
    // A screen with a ratio of 2 is drawn at 1.5 in full quality and at 1 in the others.
    renderer.setPixelRatio(quality === 'full' ? Math.min(devicePixelRatio || 1, 1.5) : 1);
    renderer.shadowMap.enabled = quality !== 'bare';
    lights.setQuality(quality);
    composer?.dispose();
    composer = undefined;
    renderer.setSize(Math.max(1, size.w), Math.max(1, size.h), false);
    try {
      // Without a composer, `draw` renders the scene directly, so a failure here costs the effect
      // and not the picture.
      if (quality === 'full') composer = composeOffice(renderer, scene, eye.camera);
    } catch (error) {
      console.warn('[hq] the office is drawn without its finer shadows', error);
    }
    isShadowOld = true;
  }
  function stepDown() {
    // The steps go from full to lean to bare and never back up.
    if (quality === 'bare') return;
    quality = quality === 'full' ? 'lean' : 'bare';
    applyQuality();
    // Whether a material takes shadows is part of its program.
    scene.traverse((object) => {
      // Objects without a material yield an empty list, and a list of materials is flattened, so
      // each material is compiled anew.
      for (const material of [(object as Mesh).material ?? []].flat()) material.needsUpdate = true;
    });
  }

  function draw() {
    // Placed right before rendering, so that the highlight sits where the hovered figure is in
    // this frame.
    placeHover();
    if (composer) composer.render();
    else renderer.render(scene, eye.camera);
  }
  const placeHover = () =>
    highlight.place(people.figures().find(({ id }) => id === highlight.hovered()));

  function tellAnchors() {
    const point = new Vector3();
    // A floor that makes way for a list keeps its tags.
    const { w, h } = size;
    // `frameInSight` widens the span to fit a box beside what covers the picture, and this share
    // takes that out again. With 250 of 1000 pixels covered at the left, a span of 14 counts as
    // 10.5 and the tags stay; uncovered, it would hide them.
    const free = Math.min(1 - covered.left / w, 1 - covered.bottom / h);
    const hasTags = view.span * free < TAGS_HIDE_AT;
    const anchors = people.figures().map(({ id, model, isSitting }): TagAnchor => {
      // The height is set outright, so a tag does not bob with the model.
      model.getWorldPosition(point).setY(isSitting ? 0.8 : 0.9);
      const { x, y, isInPicture } = eye.project(point, size);
      const onScreen = isInPicture && model.visible && model.scale.y > 0.6;
      return { id, x, y, onScreen, visible: onScreen && hasTags };
    });
    handlers.onFrame(anchors);
  }

  /** The person who is followed stays in the middle. */
  function followPerson() {
    const figure = following && people.figures().find(({ id }) => id === following?.id);
    if (!figure || !following) return;
    const { x: cx, z: cz } = figure.model.position;
    const wanted = { span: following.span, cx, cz };
    // Without this check a person at rest would set a new goal on each call, and the loop would
    // count as gliding for ever.
    if (isNear(view, wanted)) return;
    if (isStill()) setView(wanted);
    else goal = wanted;
  }
  function glide(seconds: number) {
    if (!goal) return;
    // The share depends on the time passed and not on the number of frames: about 11 % of the way
    // in 1/60 s and 99.9 % in a second, however the second is divided.
    const part = 1 - Math.exp(-7 * seconds);
    const next = {
      span: view.span + (goal.span - view.span) * part,
      cx: view.cx + (goal.cx - view.cx) * part,
      cz: view.cz + (goal.cz - view.cz) * part,
    };
    // The curve never quite reaches its goal, so the last 4 mm are skipped and the glide can end.
    const hasArrived = isNear(next, goal);
    setView(hasArrived ? goal : next);
    if (hasArrived) goal = undefined;
  }

  const loop = createFrameLoop({
    // Frames of the empty ground would hold up the first build, and pass for a slow machine.
    canDraw: () => plan !== undefined && size.w > 0 && size.h > 0,
    isSlow: stepDown,
    activity() {
      // Comes first, since the goal it may set counts as gliding below. `pointer` is bound further
      // down, so the loop must not ask before the setup is done.
      followPerson();
      const isMoving = appearing.isPending() || people.isMoving();
      const isGliding = goal !== undefined || pointer.isDragging();
      return { isMoving, isGliding, isAlive: people.isAlive(), isBare: quality === 'bare' };
    },
    draw(seconds, elapsed, needsShadow) {
      // The order matters: gliding can move the shadow square and mark the shadows old, which has
      // to be known before rendering. The anchors come last, so that they match the camera and
      // figures just drawn.
      glide(seconds);
      appearing.step();
      people.step(seconds, elapsed);
      if (isShadowOld || needsShadow) renderer.shadowMap.needsUpdate = true;
      isShadowOld = false;
      draw();
      tellAnchors();
    },
  });

  /** The view that shows a box in the part of the picture that nothing covers. */
  function frameInSight(box: FloorBox, margin: number): View {
    const { left, bottom } = covered;
    const free = { w: Math.max(1, size.w - left), h: Math.max(1, size.h - bottom) };
    const fitting = frameBox(box, turn, free, margin);
    // Keeps the scale of the free part for the whole picture: a span of 6 that fits 600 free
    // pixels becomes 8 for 800.
    const whole = { ...fitting, span: (fitting.span * Math.max(1, size.h)) / free.h };
    // Moves the floor right by half the left cover and up by half the bottom one, which puts the
    // box in the middle of the free part. `panned` divides by the width, hence the check.
    return size.w > 0 ? eye.panned(whole, turn, size, left / 2, -bottom / 2) : whole;
  }

  function focus(areaId?: string, isInstant = false) {
    // Remembered even before there is a plan, because the first rebuild focuses on it.
    lastFocus = areaId;
    isMovedByUser = false;
    following = undefined;
    // The first picture will show it.
    if (!plan) return;
    // An id that the plan does not know shows the whole floor, like no id at all.
    const rect = areaId === undefined ? undefined : plan.rects.get(areaId);
    const { x, z, w, d } = rect ?? { x: 0, z: 0, w: plan.length, d: plan.depth };
    const box = { x0: x - WALL, z0: z - WALL, x1: x + w + WALL, z1: z + d + WALL };
    const height = rect ? 1 : 1.29;
    const next = frameInSight({ ...box, height }, rect ? 1.1 : 1.04);
    // Either glide there or jump at once; a jump also drops the old goal, which would otherwise
    // pull the view back.
    goal = isStill() || isInstant ? undefined : next;
    if (!goal) setView(next);
    loop.kick();
  }

  async function rebuild(next: OfficePlan) {
    if (isDisposed) return;
    const previous = plan;
    const key = shellKeyOf(next);
    // Everything new is loaded before anything old is removed, so frames drawn during the awaits
    // still show the previous floor whole.
    const newShell = key === shell?.key ? undefined : { ...(await buildShell(next)), key };
    const built: { readonly id: string; readonly area: BuiltArea & { readonly key: string } }[] =
      [];
    // One after the other, so that frames are drawn in between.
    for (const area of next.areas) {
      const areaKey = areaBuildKey(area, next.rects.get(area.id) as AreaRect);
      if (areas.get(area.id)?.key === areaKey) continue;
      const fresh = await buildArea(area, next);
      // What could not be loaded is tried again with the next change of the company.
      built.push({ id: area.id, area: { ...fresh, key: fresh.isWhole ? areaKey : '' } });
    }
    // The scene was disposed during an await. These groups were never added to it, so nobody else
    // would release them.
    if (isDisposed) {
      for (const { area } of built) release(area.group);
      if (newShell) release(newShell.group);
      return;
    }

    plan = next;
    if (newShell) {
      if (shell) release(shell.group);
      shell = newShell;
      scene.add(newShell.group);
    }
    // Has to be worked out before the loop below puts the new areas into the map.
    const added = built.filter(({ id }) => !areas.has(id));
    for (const { id, area } of built) {
      const old = areas.get(id);
      if (old) release(old.group);
      areas.set(id, area);
      scene.add(area.group);
      const join = () => joinItems(area);
      // Only a room that is new on a floor already built gets to appear. The first build, replaced
      // rooms and still mode join their items at once.
      if (isBuilt && !old && !isStill()) appearing.begin(area, join);
      else join();
    }
    for (const [id, { group }] of areas) {
      if (next.rects.has(id)) continue;
      release(group);
      areas.delete(id);
    }
    // A later plan shifts the view along with the rooms, while the first one only needs the camera
    // and plates put in place.
    if (previous) holdView(previous, next);
    else placeCamera();
    // Before the people come, who take a while longer than their rooms.
    if (!following) {
      // Someone being followed keeps the camera. Otherwise the first plan jumps to the remembered
      // focus, a new room draws the view even if the user had moved it, and rebuilt rooms only
      // refresh a view the user has left alone.
      if (!previous) focus(lastFocus, true);
      else if (added.length > 0) focus(added.at(-1)?.id);
      else if (built.length > 0 && !isMovedByUser) focus(lastFocus);
    }
    await placePeople();
    // Set after the people, because `placePeople` reads it to tell the first placing from later
    // ones.
    isBuilt = true;
  }
  function joinItems({ group, items }: BuiltArea) {
    if (items.parent !== group) return;
    // The joined mesh is made before the items are released, since it is made from them.
    group.add(joinMeshes(items));
    release(items);
    isShadowOld = true;
  }

  /** Rooms are packed anew when one is added. The picture stays where it was. */
  function holdView(old: OfficePlan, next: OfficePlan) {
    // The lounge is the fixed reference. If it goes from x 4 to x 9, a view centred on x 6 moves
    // to 11 and shows the same things.
    const [from, to] = [old.rects.get('lounge'), next.rects.get('lounge')];
    if (!from || !to) return;
    const [dx, dz] = [to.x - from.x, to.z - from.z];
    const moved = (one: View) => ({ ...one, cx: one.cx + dx, cz: one.cz + dz });
    // The goal and the start of a running drag move too, or the next glide or drag step would jump
    // back by the shift.
    goal = goal && moved(goal);
    setView(moved(view));
    pointer.moveStart(moved);
  }

  async function placePeople() {
    if (!plan || !inputs || isDisposed) return;
    const entries = [...areas];
    const floor: PeopledFloor = {
      ...{ plan, ...inputs, settings, isStill: isStill() },
      obstacles: new Map(entries.map(([id, { obstacles }]) => [id, obstacles])),
      seatFits: new Map(entries.map(([id, { seatFits }]) => [id, seatFits])),
    };
    isEveryoneDrawn = await people.place(floor, !isBuilt);
  }

  /** Answers whether everything could be loaded. */
  function update(
    company: HqCompany,
    roster: readonly StaffAgent[],
    presence: ReadonlyMap<string, Presence>,
  ): Promise<boolean> {
    inputs = { company, roster, presence };
    // Planned at once with the current theme, but built only when the queue gets there.
    const next = planOffice(company, roster, settings.theme);
    loop.kick();
    return queue(() => rebuild(next));
  }
  /** One change of the floor after the other. */
  function queue(work: () => Promise<void>): Promise<boolean> {
    // Resolves to false when an area is not whole, a person could not be drawn or the work threw.
    // The catch also keeps the chain alive, so one failed build does not stop the next.
    building = building
      .then(work)
      .then(() => isEveryoneDrawn && [...areas.values()].every(({ isWhole }) => isWhole))
      .catch((error) => {
        console.warn('[hq] could not build the floor', error);
        return false;
      })
      .finally(() => {
        isShadowOld = true;
        loop.kick();
      });
    return building;
  }

  function applySize() {
    if (isDisposed) return;
    size = { w: host.clientWidth, h: host.clientHeight };
    loop.kick();
    renderer.setSize(Math.max(1, size.w), Math.max(1, size.h), false);
    composer?.setPixelRatio(renderer.getPixelRatio());
    composer?.setSize(Math.max(1, size.w), Math.max(1, size.h));
    // An automatic view is fitted to the new shape without gliding; one that the user chose or
    // that follows somebody keeps its centre and span.
    if (plan && !isMovedByUser && !following) focus(lastFocus, true);
    else placeCamera();
    // The canvas is empty after a change of its size.
    if (plan && size.w > 0 && size.h > 0) draw();
  }
  let resizeTimer = 0;
  const resize = new ResizeObserver(() => {
    clearTimeout(resizeTimer);
    // From an empty size there is no picture to lose, so the size is applied at once. Otherwise it
    // waits until 120 ms pass without a change, which spares a resize and redraw at each step.
    if (size.w === 0 || size.h === 0) applySize();
    else resizeTimer = window.setTimeout(applySize, RESIZE_MS);
  });

  function zoom(factor: number, at?: { readonly x: number; readonly y: number }) {
    letGo();
    const before = at && eye.floorAt(at.x, at.y, size);
    // A factor below 1 goes nearer: a span of 2 times 0.5 would be 1 and is held at 1.4.
    const span = Math.min(WIDEST_SPAN, Math.max(NEAREST_SPAN, view.span * factor));
    setView({ ...view, span });
    const after = at && eye.floorAt(at.x, at.y, size);
    if (before && after) {
      // Brings the floor point under the pointer back there. If it was at x 5 and the new span
      // puts 5.5 in its place, the centre moves by -0.5.
      setView({ span, cx: view.cx + before.x - after.x, cz: view.cz + before.z - after.z });
    }
    loop.kick();
  }
  function hover(id: string | null) {
    const figures = people.figures();
    if (!highlight.hover(id, figures)) return;
    handlers.onHover(id);
    loop.kick();
  }
  const pointer = bindPointer(canvas, {
    kick: loop.kick,
    pick: (x, y) => picking.pickAt(x, y, size, plan),
    onPick: handlers.onPick,
    hover,
    zoom,
    start: () => view,
    pan(from, dx, dy) {
      letGo();
      // Counts from the view handed in and not from the current one, so repeated steps of a drag
      // do not add up.
      setView(eye.panned(from, turn, size, dx, dy));
    },
  });

  const onLost = (event: Event) => {
    event.preventDefault();
    // `dispose` forces a context loss itself, and the handler must not hear of that one.
    if (isDisposed) return;
    loop.setActive(false);
    handlers.onContextLost();
  };
  canvas.addEventListener('webglcontextlost', onLost);
  lights.setLighting(settings.lighting);
  applyQuality();
  applySize();
  resize.observe(host);
  // Started last, when everything that its callbacks use exists.
  loop.setActive(true);

  return {
    update,
    setSettings(next: OfficeSettings) {
      const hasNewFinish = next.theme !== settings.theme;
      // Replaced before `update` below, which plans with the theme in `settings`. The theme was
      // compared above, while the old value was still there.
      settings = next;
      lights.setLighting(next.lighting);
      loop.kick();
      if (hasNewFinish && inputs) {
        void update(inputs.company, inputs.roster, inputs.presence);
      } else if (isBuilt) void queue(placePeople);
    },
    /** The loop stops while the floor is hidden. A lost scene never starts again. */
    setActive: (isOn: boolean) => loop.setActive(isOn && !renderer.getContext().isContextLost()),
    focus,
    setCovered(next: Covered) {
      covered = next;
      if (plan && !isMovedByUser && !following) focus(lastFocus);
    },
    follow(id?: string | null, span = PERSON_SPAN) {
      // No id, null or an empty one ends the following. The camera itself moves only when the loop
      // next asks `followPerson`.
      following = id ? { id, span } : undefined;
      isMovedByUser = false;
      loop.kick();
    },
    turn() {
      turn = (turn + 1) % 4;
      placeCamera();
      isShadowOld = true;
      loop.kick();
    },
    zoom,
    dispose() {
      if (isDisposed) return;
      // Set before anything is torn down: a running rebuild, a late resize and the context handler
      // all look at it.
      isDisposed = true;
      loop.setActive(false);
      resize.disconnect();
      clearTimeout(resizeTimer);
      pointer.stop();
      people.dispose();
      highlight.dispose();
      // Goes over a copy, because releasing may take children out of the list.
      for (const child of [...scene.children]) release(child, true);
      lights.dispose();
      composer?.dispose();
      canvas.remove();
      renderer.dispose();
      // A lost context has nothing to give back, and three would complain.
      if (!renderer.getContext().isContextLost()) renderer.forceContextLoss();
    },

    /** For the console of the page and for tests. */
    people: people.debug,
    areaIds: () => plan?.areas.map(({ id }) => id) ?? [],
    quality: () => quality,
    info: () => ({ ...renderer.info.render, ...renderer.info.memory }),
    stepDown,
    debug(areaId: string) {
      const rect = plan?.rects.get(areaId);
      if (!rect) return null;
      const { x, z, w, d } = rect;
      const corners = [new Vector3(x, 0, z), new Vector3(x + w, 0, z)];
      // The order is row by row and not around the outline: near x, far x, then the same again at
      // z + d.
      corners.push(new Vector3(x, 0, z + d), new Vector3(x + w, 0, z + d));
      const points = corners.map((corner) => {
        const at = eye.project(corner, size);
        return [Math.round(at.x), Math.round(at.y)] as const;
      });
      return {
        view,
        goal,
        size: [size.w, size.h],
        pts: points,
        lastFocus,
        userMoved: isMovedByUser,
      };
    },
    setInput(isOn: boolean) {
      pointer.setInput(isOn);
      // Turning input on already counts as the user taking over, so the view stops gliding or
      // following.
      if (isOn) letGo();
      else hover(null);
    },
    pick: (x: number, y: number) => picking.pickAt(x, y, size, plan),
  };
}
export type OfficeScene = ReturnType<typeof createOfficeScene>;

/**
 * Metres, for the span as well as for the centre.
 */
const CLOSE = 0.004;
const isNear = (one: View, other: View) =>
  Math.abs(one.span - other.span) <= CLOSE &&
  Math.abs(one.cx - other.cx) <= CLOSE &&
  Math.abs(one.cz - other.cz) <= CLOSE;

/** The names on the floor stay readable. */
function turnPlate(plate: Mesh, turn: number) {
  // The camera looks from 45° plus 90° a turn, so turns 1 and 2 (135° and 225°) have a negative
  // cosine and get the plate turned round.
  plate.rotation.y = isSeenFromBehind(turn) ? PLATE_TURN : 0;
}
