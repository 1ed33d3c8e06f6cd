/*
 * Paints the graph onto a canvas from scratch on each call: it sizes the canvas, sets the
 * transform, draws the links and then the nodes, so that discs lie over the ends of lines.
 * Positions come from the layout and are only read. The helpers share one context, whose alpha,
 * colours and dash carry over from one shape to the next, so each step sets what it depends on.
 */
import { themeColor } from '../app/look/theme';
import { type GraphLayout, type GraphNode, radiusOf } from './graphLayout';
import { agentLook, kindColor } from './noteKinds';

/**
 * Maps graph to canvas in CSS pixels as position * scale + offset: with scale 0.2 and x 12, a node
 * at 3880 lands at 788.
 */
export interface GraphView {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}
interface GraphLook {
  /** The notes that stand out. Without it, all do. */
  readonly spotlight: ReadonlySet<string> | undefined;
  readonly selectedId: string | undefined;
  readonly hoveredId: string | undefined;
  readonly showsAllNames: boolean;
}

/**
 * The ellipsis counts towards the length: a limit of 32 keeps 31 characters and adds one.
 */
const clipped = (text: string, length: number) =>
  text.length > length ? `${text.slice(0, length - 1)}…` : text;

export function drawGraph(
  canvas: HTMLCanvasElement,
  { nodes, links }: Pick<GraphLayout, 'nodes' | 'links'>,
  view: GraphView,
  { spotlight, selectedId, hoveredId, showsAllNames }: GraphLook,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const { clientWidth, clientHeight } = canvas;
  const ratio = devicePixelRatio;
  // Assigning the size also clears the canvas and resets its context, so no separate clearing is
  // needed, and the transform has to be set afterwards.
  canvas.width = clientWidth * ratio;
  canvas.height = clientHeight * ratio;
  // From here on, all sizes are in graph units and grow with the zoom. At ratio 2, scale 0.5 and x
  // 10, graph x 100 falls on device pixel 120, which is CSS pixel 60.
  context.setTransform(
    ...([view.scale * ratio, 0, 0, view.scale * ratio] as const),
    ...([view.x * ratio, view.y * ratio] as const),
  );
  const [ink, faint] = [themeColor('--ink-strong'), themeColor('--ink-faint')];
  const font = getComputedStyle(canvas).fontFamily;
  // The project and the kinds carry no note and are always lit. An empty spotlight set, unlike a
  // missing one, dims every note.
  const isLit = ({ note }: GraphNode) => !note || !spotlight || spotlight.has(note.slug);
  const isMarked = ({ id }: GraphNode) => id === selectedId || id === hoveredId;

  function line(from: GraphNode, to: GraphNode) {
    context?.beginPath();
    context?.moveTo(from.x, from.y);
    context?.lineTo(to.x, to.y);
    context?.stroke();
  }
  function disc({ x, y }: GraphNode, radius: number, how: 'fill' | 'stroke') {
    context?.beginPath();
    context?.arc(x, y, radius, 0, 2 * Math.PI);
    context?.[how]();
  }
  function name(text: string, { x, y }: GraphNode, offset: number, look: string, color: string) {
    if (!context) return;
    context.font = `${look} ${font}`;
    context.fillStyle = color;
    context.textAlign = 'center';
    context.fillText(text, x, y + offset);
  }

  for (const { source, target, isStructure } of links) {
    const lit = isLit(source) && isLit(target);
    context.globalAlpha = isStructure ? (lit ? 0.28 : 0.08) : lit ? 0.5 : 0.12;
    context.strokeStyle = isStructure ? faint : kindColor('decision');
    context.lineWidth = isStructure ? 1 : 1.3;
    context.setLineDash(isStructure ? [] : [4, 3]);
    line(source, target);
  }
  // The dash would otherwise carry over to the outlines and rings of the nodes.
  context.setLineDash([]);

  for (const node of nodes) {
    const { note, selects, label } = node;
    const lit = isLit(node);
    // Only notes grow under the pointer: degree 2 gives 5 + 2.8 = 7.8, and 9.75 when hovered.
    const radius = radiusOf(node) * (note && node.id === hoveredId ? 1.25 : 1);
    context.globalAlpha = 1;
    if (selects.kind === 'project') {
      context.fillStyle = ink;
      disc(node, radius, 'fill');
      name(clipped(label, 32), node, -18, '600 12px', ink);
    } else if (selects.kind === 'group') {
      context.strokeStyle = kindColor(selects.type);
      context.lineWidth = 1.6;
      disc(node, 7, 'stroke');
      name(label, node, -13, '11px', kindColor(selects.type));
    } else if (note) {
      const { color } = agentLook(note.sourceAgent || 'unknown');
      const alpha = lit ? 1 : 0.16;
      context.fillStyle = color;
      // A superseded note gets a pale fill and, below, an outline at the full alpha of its state.
      // Dimmed as well, its fill drops to 0.16 * 0.4 = 0.064.
      context.globalAlpha = note.superseded ? alpha * 0.4 : alpha;
      disc(node, radius, 'fill');
      context.globalAlpha = alpha;
      context.strokeStyle = color;
      context.lineWidth = 1;
      if (note.superseded) disc(node, radius, 'stroke');
      // A marked note keeps a fully visible name even outside the spotlight.
      context.globalAlpha = lit || isMarked(node) ? 1 : 0.4;
      if (isMarked(node)) name(clipped(label, 30), node, radius + 13, '600 11px', ink);
      else if (showsAllNames)
        name(clipped(label, 30), node, radius + 13, '10px', lit ? ink : faint);
    }
    if (!isMarked(node)) continue;
    context.globalAlpha = 1;
    context.strokeStyle = ink;
    context.lineWidth = 1;
    // The ring clears the disc: 11 around a kind's 7, 14 around the project's 10.
    disc(node, selects.kind === 'group' ? 11 : radius + (note ? 3.5 : 4), 'stroke');
  }
}
