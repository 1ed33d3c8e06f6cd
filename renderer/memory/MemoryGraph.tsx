/*
 * Draws the graph on a canvas and turns pointer and wheel into selecting, dragging, panning and
 * zooming. Layout, view and gesture live in refs, since they change many times a second and need a
 * redraw of the canvas, not a render by React. A new graph is laid out with the previous layout at
 * hand, and each tick of its simulation calls draw. Props and hover reach the canvas through an
 * effect that replaces the draw function, so long-lived listeners go through draw.current and
 * never keep an old one.
 */
import type { MemoryGraph as Graph } from '@brenvik/shared-types';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { useTheme } from '../app/theme';
import { drawGraph, type GraphView } from './drawGraph';
import {
  fitView,
  type GraphLayout,
  type GraphNode,
  idOf,
  layOutGraph,
  nodeAt,
  settle,
} from './graphLayout';
import type { Selection } from './projectMemory';

/** A canvas that is not shown has no size. */
const sizeOf = (canvas: HTMLCanvasElement | null) => ({
  width: canvas?.clientWidth || 800,
  height: canvas?.clientHeight || 500,
});
/**
 * Bounds for zooming by wheel; fitView may choose a smaller scale to get a large graph in.
 */
const [MIN_SCALE, MAX_SCALE] = [0.3, 2.5];
/** A hand is not quite still while it clicks. */
const [DRAG_START, PAN_START] = [4, 3];

interface MemoryGraphProps {
  graph: Graph;
  projectName: string;
  spotlight: ReadonlySet<string> | undefined;
  selection: Selection | undefined;
  showsAllNames: boolean;
  onSelect: (selection: Selection | undefined) => void;
}

/**
 * With a node it is a drag, without one a pan that remembers the last pointer position. Until
 * hasMoved is set, either may still turn out to be a click.
 */
type Gesture =
  | { readonly node: GraphNode; hasMoved: boolean }
  | { readonly node?: undefined; x: number; y: number; hasMoved: boolean };

/** The notes of a project and how they are joined. The list in the sidebar holds the same notes for the keyboard. */
export function MemoryGraph(props: MemoryGraphProps) {
  const { graph, projectName, spotlight, selection, showsAllNames, onSelect } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const layout = useRef<GraphLayout>(undefined);
  /** The canvas as it was when the graph was first laid out. The graph keeps its middle from then on. */
  const firstSize = useRef<ReturnType<typeof sizeOf>>(undefined);
  // A graph point lands on the canvas at point * scale + offset. With scale 2 and x 100, the point
  // 50 is drawn at 200.
  const view = useRef<GraphView>({ scale: 1, x: 0, y: 0 });
  /** Until the user moves or zooms the graph, all of it is shown. */
  const isViewChosen = useRef(false);
  const gesture = useRef<Gesture>(undefined);
  const [hoveredId, setHoveredId] = useState<string>();
  const theme = useTheme();

  // Does nothing until the effect below has filled it.
  const draw = useRef(() => {});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another theme has other colours
  useEffect(() => {
    draw.current = () => {
      if (canvas.current && layout.current)
        drawGraph(canvas.current, layout.current, view.current, {
          ...{ spotlight, selectedId: idOf(selection), hoveredId, showsAllNames },
        });
    };
    draw.current();
  }, [spotlight, selection, hoveredId, showsAllNames, theme]);

  // Fits the view first, unless the user has chosen one. It reads only refs, so the function from
  // the first render stays valid.
  const drawSettled = useRef(() => {
    if (!isViewChosen.current && layout.current)
      view.current = fitView(layout.current.nodes, sizeOf(canvas.current));
    draw.current();
  });

  useEffect(() => {
    // Set once and never again, so a later layout is not centred on a canvas that a side panel has
    // narrowed.
    firstSize.current ??= sizeOf(canvas.current);
    const next = layOutGraph(graph, projectName, firstSize.current, layout.current);
    layout.current = next;
    // The notes may change while one of them is dragged.
    const held = gesture.current;
    // The new layout may hold other node objects. The drag has to go on with the one of the same
    // id, or it would pull at a node that is no longer drawn. If the note is gone the drag ends; a
    // pan is left as it is.
    const node = held?.node && next.nodes.find(({ id }) => id === held.node.id);
    if (held?.node) gesture.current = node && { node, hasMoved: held.hasMoved };
    next.simulation.on('tick', () => draw.current());
    const stopSettling = settle(next, () => drawSettled.current());
    // Without this the old simulation would go on ticking and redrawing beside the new one.
    return () => {
      stopSettling();
      next.simulation.stop();
    };
  }, [graph, projectName]);

  useEffect(() => {
    const element = canvas.current;
    if (!element) return;
    let size = sizeOf(element);
    const observer = new ResizeObserver(() => {
      // The middle stays in the middle when a note opens beside the graph.
      const { scale, x, y } = view.current;
      const { width, height } = sizeOf(element);
      // Half of the change goes to each side: from 800 to 500 wide, x moves by -150. A view the
      // user has not chosen is then fitted anew by drawSettled anyway.
      view.current = { scale, x: x + (width - size.width) / 2, y: y + (height - size.height) / 2 };
      size = { width, height };
      drawSettled.current();
    });
    observer.observe(element);
    function onWheel(event: WheelEvent) {
      event.preventDefault();
      isViewChosen.current = true;
      const { scale, x, y } = view.current;
      // Scrolling by 100 multiplies the scale by exp(-0.22), about 0.80. The lower bound is the
      // current scale when that is already below 0.3: at 0.2 zooming out stops, yet the graph
      // doesn't jump up to 0.3.
      const next = Math.min(
        // A large graph may have begun smaller.
        Math.max(scale * Math.exp(-0.0022 * event.deltaY), Math.min(MIN_SCALE, scale)),
        MAX_SCALE,
      );
      // Moves the offset so that the graph point under the pointer stays there. With scale 1,
      // offset 100 and the pointer at 300 the point is 200; at scale 2 the offset becomes 300 -
      // 400 = -100, and 200 * 2 - 100 is 300 again.
      const stay = (pointer: number, offset: number) =>
        pointer - ((pointer - offset) / scale) * next;
      view.current = { scale: next, x: stay(event.offsetX, x), y: stay(event.offsetY, y) };
      draw.current();
    }
    // React's own listener could not keep the page from scrolling.
    element.addEventListener('wheel', onWheel, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener('wheel', onWheel);
    };
  }, []);

  // The inverse of the view: canvas pixels to graph coordinates. With scale 2 and x 100, pixel 200
  // is the point 50.
  function placeOf({ nativeEvent: { offsetX, offsetY } }: PointerEvent) {
    const { scale, x, y } = view.current;
    return { x: (offsetX - x) / scale, y: (offsetY - y) / scale };
  }
  const hit = (event: PointerEvent) => {
    const { x, y } = placeOf(event);
    return nodeAt(layout.current?.nodes ?? [], x, y);
  };

  function onPointerDown(event: PointerEvent) {
    // Moves and the release keep coming here even when the pointer leaves the canvas, so a drag
    // can't get stuck.
    event.currentTarget.setPointerCapture(event.pointerId);
    const node = hit(event);
    gesture.current = node
      ? { node, hasMoved: false }
      : { x: event.clientX, y: event.clientY, hasMoved: false };
  }
  function onPointerMove(event: PointerEvent) {
    const now = gesture.current;
    // Without a button held the pointer only hovers. During a gesture the hovered node stays as it
    // was.
    if (!now) return setHoveredId(hit(event)?.id);
    if (!now.node) {
      const [dx, dy] = [event.clientX - now.x, event.clientY - now.y];
      if (!now.hasMoved && Math.hypot(dx, dy) <= PAN_START) return;
      const { scale, x, y } = view.current;
      isViewChosen.current = true;
      view.current = { scale, x: x + dx, y: y + dy };
      // Each move is measured from the one before. The move that first exceeds the threshold
      // carries the whole way since the press, so nothing is lost.
      Object.assign(now, { x: event.clientX, y: event.clientY, hasMoved: true });
      return draw.current();
    }
    const { node } = now;
    const { x, y } = placeOf(event);
    if (!now.hasMoved) {
      if (Math.hypot(x - node.x, y - node.y) <= DRAG_START) return;
      now.hasMoved = true;
    }
    const { simulation } = layout.current ?? {};
    // A target above zero keeps the simulation warm, so the neighbours follow the dragged node.
    // The check keeps every further move from restarting it.
    if (simulation?.alphaTarget() === 0) simulation.alphaTarget(0.3).restart();
    // A fixed position overrides the forces for this node until the release clears it.
    node.fx = x;
    node.fy = y;
  }
  function onPointerUp() {
    const now = gesture.current;
    // Cleared before anything else, so that every way out below leaves no gesture behind.
    gesture.current = undefined;
    if (!now) return;
    // A click on empty canvas has no node and so passes undefined, which clears the selection.
    if (!now.hasMoved) return onSelect(now.node?.selects);
    if (!now.node) return;
    now.node.fx = null;
    now.node.fy = null;
    // The simulation may now cool down and come to rest.
    layout.current?.simulation.alphaTarget(0);
  }

  return (
    <canvas
      ref={canvas}
      className="memory-graph"
      role="img"
      aria-label="Memory graph"
      style={{ cursor: hoveredId === undefined ? undefined : 'pointer' }}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={onPointerUp}
      onPointerCancel={onPointerUp}
      onPointerLeave={() => !gesture.current && setHoveredId(undefined)}
      onDoubleClick={() => {
        // Gives up the user's view: all of the graph is fitted in again and stays fitted until the
        // next pan or zoom.
        isViewChosen.current = false;
        drawSettled.current();
      }}
    />
  );
}
