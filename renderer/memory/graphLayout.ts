import type { MemoryGraph } from '@brenvik/shared-types';
import {
  forceCenter,
  forceCollide,
  forceLink,
  forceManyBody,
  forceSimulation,
  type Simulation,
  type SimulationNodeDatum,
} from 'd3-force';
import { kindOf } from './noteKinds';
import type { Selection } from './projectMemory';

const MOST_NOTES = 500;
const STEPS_TO_REST = 160;
/** The rest of a frame is for the page. */
const LONGEST_MS = 10;

type GraphNote = MemoryGraph['nodes'][number];
export interface GraphNode extends SimulationNodeDatum {
  readonly id: string;
  readonly label: string;
  readonly selects: Selection;
  readonly note?: GraphNote;
  x: number;
  y: number;
}
interface GraphLink {
  readonly source: GraphNode;
  readonly target: GraphNode;
  /** From the project to a kind of notes, or from there to a note. The others are between notes. */
  readonly isStructure: boolean;
}
export interface GraphLayout {
  readonly nodes: readonly GraphNode[];
  readonly links: readonly GraphLink[];
  readonly simulation: Simulation<GraphNode, undefined>;
  /** How many notes there were when all of them could move. */
  readonly notesAtRest: number;
}
interface Size {
  readonly width: number;
  readonly height: number;
}

export const idOf = (selection: Selection | undefined): string | undefined => {
  if (!selection) return undefined;
  if (selection.kind === 'note') return selection.slug;
  return selection.kind === 'group' ? `- ${selection.type}` : '-';
};

/** What stands where. Nodes that were there before keep their places. */
export function layOutGraph(
  { nodes: notes, edges }: MemoryGraph,
  projectName: string,
  { width, height }: Size,
  before?: GraphLayout,
): GraphLayout {
  const kept = notes.slice(0, MOST_NOTES);
  const shown = new Set(kept.map(({ slug }) => slug));
  const stay = before?.nodes.filter(({ note }) => !note || shown.has(note.slug)) ?? [];
  // A few new notes find room among the others. Then it becomes narrow, and all move.
  const room = (before?.notesAtRest ?? 0) * 1.25;
  const isPinned = kept.length <= room && stay.length > kept.length / 2;
  const places = new Map(
    stay.map(({ id, x, y }) => [id, { x, y, ...(isPinned && { fx: x, fy: y }) }]),
  );
  const node = (label: string, selects: Selection, note?: GraphNote): GraphNode => {
    const id = idOf(selects) ?? '';
    const middle = { x: width / 2, y: height / 2 };
    const place = places.get(id) ?? (selects.kind === 'project' ? middle : {});
    return { id, label, selects, ...(note && { note }), ...place } as GraphNode;
  };
  const root = node(projectName, { kind: 'project' });
  const groups = new Map(
    kept.map(({ type }) => [type, node(kindOf(type)?.label ?? type, { kind: 'group', type })]),
  );
  const leaves = new Map(
    kept.map((note) => [note.slug, node(note.title, { kind: 'note', slug: note.slug }, note)]),
  );
  for (const [index, { slug, type }] of kept.entries()) {
    const [leaf, group] = [leaves.get(slug), groups.get(type)];
    if (!leaf || leaf.x !== undefined || group?.x === undefined) continue;
    // A new note begins beside its kind.
    Object.assign(leaf, { x: group.x + 40 * Math.cos(index), y: group.y + 40 * Math.sin(index) });
  }
  const link = (source?: GraphNode, target?: GraphNode, isStructure = false): GraphLink[] =>
    source && target ? [{ source, target, isStructure }] : [];
  const nodes = [root, ...groups.values(), ...leaves.values()];
  const links = [
    ...[...groups.values()].flatMap((group) => link(root, group, true)),
    ...kept.flatMap(({ slug, type }) => link(groups.get(type), leaves.get(slug), true)),
    ...edges.flatMap(({ source, target }) => link(leaves.get(source), leaves.get(target))),
  ];
  const simulation = forceSimulation(nodes)
    .force(
      'link',
      forceLink<GraphNode, GraphLink>(links)
        .distance(({ source, isStructure }) => (source === root ? 130 : isStructure ? 70 : 90))
        .strength(0.7),
    )
    .force(
      'charge',
      forceManyBody<GraphNode>().strength(({ note }) => (note ? -160 : -420)),
    )
    .force('center', forceCenter(width / 2, height / 2))
    .force(
      'collide',
      forceCollide<GraphNode>(({ note }) => (note ? 22 : 40)),
    )
    .stop();
  const notesAtRest = isPinned && before ? before.notesAtRest : kept.length;
  return { nodes, links, simulation, notesAtRest };
}

/** Lets the nodes find their places, a little in each frame, so that the page stays quick. They are drawn at rest. */
export function settle({ nodes, simulation }: GraphLayout, draw: () => void): () => void {
  let frame = 0;
  let done = 0;
  function step() {
    const end = performance.now() + LONGEST_MS;
    for (; done < STEPS_TO_REST && performance.now() < end; done += 1) simulation.tick();
    if (done < STEPS_TO_REST) {
      frame = requestAnimationFrame(step);
      return;
    }
    for (const node of nodes) node.fx = node.fy = null;
    simulation.alpha(0).alphaTarget(0);
    draw();
  }
  step();
  return () => cancelAnimationFrame(frame);
}

/** Room for the names at the edge. */
const MARGIN = 60;
const SMALLEST_FIT = 0.12;

/** Shows all nodes, in their usual size where there is room. */
export function fitView(nodes: readonly GraphNode[], { width, height }: Size) {
  const [xs, ys] = [nodes.map(({ x }) => x), nodes.map(({ y }) => y)];
  const [left, right, top, bottom] = [
    ...[Math.min(...xs), Math.max(...xs)],
    ...[Math.min(...ys), Math.max(...ys)],
  ] as const;
  const room = Math.min(width / (right - left + 2 * MARGIN), height / (bottom - top + 2 * MARGIN));
  const scale = Math.max(Math.min(room, 1), SMALLEST_FIT);
  return {
    scale,
    x: width / 2 - (scale * (left + right)) / 2,
    y: height / 2 - (scale * (top + bottom)) / 2,
  };
}

export const radiusOf = ({ note }: GraphNode) => (note ? 5 + Math.min(7, note.degree * 1.4) : 10);

/** The node under a point, or the one whose name is there. */
export function nodeAt(nodes: readonly GraphNode[], x: number, y: number): GraphNode | undefined {
  let nearest: GraphNode | undefined;
  let best = Number.POSITIVE_INFINITY;
  for (const node of nodes) {
    const [dx, dy] = [x - node.x, y - node.y];
    const distance = Math.hypot(dx, dy);
    const radius = radiusOf(node);
    const isOnLabel = Math.abs(dx) <= 56 && dy >= radius && dy <= radius + 18;
    if ((distance <= radius + 9 || isOnLabel) && distance < best)
      [nearest, best] = [node, distance];
  }
  return nearest;
}
