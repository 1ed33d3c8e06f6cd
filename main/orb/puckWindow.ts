import { done } from '@brenvik/shared-types';
import { type Bounds, NotPossible, type ShellWindow } from '@brenvik/shell/contract';
import { type GlobalState, loadGlobalState, updateGlobalState } from '@brenvik/state';
import { currentShell } from '../currentShell';
import { logErrorSoon } from '../errorLog';
import { chromeColors, effectiveAppearance } from '../frameColors';
import { hostHandle } from '../host';
import { listen } from '../pageChannels';
import { STATE_DIR } from '../stateDir';
import { trackCompanionWindow } from '../windowManager';
import {
  clampSize,
  frameOf,
  isPoint,
  MAX_SIZE,
  marginOf,
  type Point,
  savedPoint,
  savedSize,
} from './orbPlace';

interface Orb {
  readonly window: ShellWindow;
  /** The side of the box. The window is larger. */
  side: number;
  /** While the user pulls the rim, the orb grows around this point. */
  center: Point | undefined;
}

let orb: Orb | undefined;
let opening: Promise<void> | undefined;
/** The window with the call. Only its page decides whether there is an orb. */
let owner: ShellWindow | undefined;

function stored(): Partial<GlobalState> {
  try {
    return loadGlobalState(STATE_DIR) ?? {};
  } catch {
    return {}; // The orb then opens in its corner.
  }
}

function store(change: Pick<GlobalState, 'puckPoint' | 'puckSize'>): void {
  try {
    updateGlobalState((state) => ({ ...state, ...change }), STATE_DIR);
  } catch {
    // Only its place is forgotten.
  }
}

async function open(): Promise<void> {
  const shell = currentShell();
  const { puckSize, puckPoint } = stored();
  const side = savedSize(puckSize);
  const { x, y } = savedPoint(puckPoint, side, await shell.system.workAreas());
  const margin = marginOf(side);
  const frame = frameOf(side);
  const window = await shell.open({
    page: { path: `/index.html?theme=${effectiveAppearance()}#puck` },
    position: { x: x - margin, y: y - margin },
    size: { width: frame, height: frame },
    maximum: { width: frameOf(MAX_SIZE), height: frameOf(MAX_SIZE) },
    colors: chromeColors(),
    kind: 'orb',
  });
  orb = { window, side, center: undefined };
  window.on('closed', () => {
    if (orb?.window === window) orb = undefined;
  });
  trackCompanionWindow(window);
}

function show(asking: ShellWindow): void {
  if (owner !== asking) {
    owner = asking;
    const ended = () => owner === asking && closePuckWindow();
    // A page that is loaded again has lost its call.
    asking.on('loaded', ended);
    asking.on('closed', ended);
  }
  if (orb || opening) return;
  opening = open()
    .catch((error) => {
      // A call works without its orb, and not every desktop can show one.
      if (!(error instanceof NotPossible)) logErrorSoon('uncaughtException', error);
    })
    .finally(() => {
      opening = undefined;
      if (!owner) closePuckWindow();
    });
}

export function closePuckWindow(): void {
  owner = undefined;
  if (!orb) return;
  const { window } = orb;
  store({ puckPoint: pointOf(orb) });
  orb = undefined;
  void window.close();
}

function pointOf({ window, side }: Orb): Point {
  const margin = marginOf(side);
  return { x: window.bounds.x + margin, y: window.bounds.y + margin };
}

function place(bounds: Partial<Bounds>): void {
  orb?.window.setBounds(bounds).catch(() => undefined); // It may have closed.
}

function resize(side: number): void {
  if (!orb) return;
  const size = clampSize(side);
  const frame = frameOf(size);
  if (frame === frameOf(orb.side)) return;
  const { x, y, width, height } = orb.window.bounds;
  orb.center ??= { x: x + width / 2, y: y + height / 2 };
  orb.side = size;
  place({
    x: Math.round(orb.center.x - frame / 2),
    y: Math.round(orb.center.y - frame / 2),
    width: frame,
    height: frame,
  });
}

function dropped(): void {
  if (!orb) return;
  orb.center = undefined;
  store({ puckPoint: pointOf(orb), puckSize: orb.side });
}

/** The small window in which the assistant's voice floats over the desktop. */
export function registerPuckWindowHandlers(): void {
  hostHandle('assistant:puckShow', ({ window }, on) => {
    if (window && on) show(window);
    else if (window === owner) closePuckWindow();
    return done;
  });
  listen('assistant:puckMove', (_sender, [point]) => {
    if (orb && isPoint(point)) place({ x: Math.round(point.x), y: Math.round(point.y) });
  });
  listen('assistant:puckResize', (_sender, [side]) => {
    if (typeof side === 'number' && Number.isFinite(side)) resize(side);
  });
  listen('assistant:puckDropped', dropped);
  // The shell cuts the orb to its outline, so clicks beside it never reach its page.
  listen('assistant:puckThrough', () => {});
}
