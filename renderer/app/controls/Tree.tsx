/*
 * Draws a tree from a flat list of its visible nodes, where depth and expanded alone tell the
 * structure. VirtualRows holds the rows and handles the keys that move up and down; the keys it
 * leaves come here, to open, close, go to a child or a parent, or find a name by typing. The
 * caller answers onToggle with a new list of nodes.
 */
import { type ComponentProps, type ReactNode, use, useMemo, useRef } from 'react';
import { Caret } from './Icon';
import { type RowParts, RowTail, rowLook } from './Row';
import { RowStop } from './rowStop';
import { VirtualRows } from './VirtualRows';

export interface TreeNode {
  id: string;
  /** What typing finds. */
  name: string;
  /**
   * Counts from 0 at the top, since aria-level, which counts from 1, is this plus one.
   */
  depth: number;
  /** Only what can open has it. */
  expanded?: boolean;
}

interface TreeProps<T extends TreeNode> {
  label: string;
  /** The nodes that can be seen, from top to bottom. */
  nodes: readonly T[];
  /**
   * What it returns is spread last over the row, so it can also replace the click and the current
   * mark.
   */
  row?: (node: T) => Omit<TreeRowProps, 'node'>;
  selected?: string;
  /** Moves the focus to that node as soon as it is there, once for each object. */
  focusOn?: { readonly key: string };
  onOpen: (node: T) => void;
  onToggle: (node: T) => void;
}

const TYPING_PAUSE_MS = 700;

export function Tree<T extends TreeNode>({
  label,
  nodes,
  row,
  selected,
  focusOn,
  onOpen,
  onToggle,
}: TreeProps<T>) {
  const typed = useRef({ text: '', at: 0 });
  // VirtualRows measures all rows anew when it gets another array of keys, so this one changes
  // only with the nodes.
  const keys = useMemo(() => nodes.map((node) => node.id), [nodes]);
  const press = (node: T) => (node.expanded === undefined ? onOpen(node) : onToggle(node));

  /** The next node whose name begins with what is being typed. */
  function find(key: string, from: number, at: number) {
    const isNew = at - typed.current.at > TYPING_PAUSE_MS;
    const text = (isNew ? '' : typed.current.text) + key.toLowerCase();
    typed.current = { text, at };
    // A new search starts below the current row, so the same letter after a pause moves on. A
    // longer text starts at the row itself, which may still match.
    const start = isNew ? from + 1 : from;
    // Goes once round all the nodes: with 4 of them and a start at 3 the order is 3, 0, 1, 2.
    const order = [...nodes.keys()].map((place) => (place + start) % nodes.length);
    return order.find((place) => nodes[place]?.name.toLowerCase().startsWith(text));
  }

  return (
    <VirtualRows
      role="tree"
      aria-label={label}
      className="list"
      keys={keys}
      selected={selected}
      focusOn={focusOn}
      onRowKey={(event, index, go) => {
        const node = nodes[index];
        // A tool of the row has keys of its own.
        if (!node || event.target instanceof HTMLButtonElement) return;
        if (event.key === 'Enter') press(node);
        else if (event.key === 'ArrowRight' && node.expanded === false) onToggle(node);
        else if (event.key === 'ArrowRight' && node.expanded) {
          // A deeper row right below is the first child. Without one the focus stays.
          if ((nodes[index + 1]?.depth ?? 0) > node.depth) go(index + 1);
        } else if (event.key === 'ArrowLeft' && node.expanded) onToggle(node);
        else if (event.key === 'ArrowLeft') {
          // The nearest row above with a smaller depth: with depths 0, 1, 2, 2 the last row finds
          // place 1. A top row finds -1 and stays.
          const parent = nodes.slice(0, index).findLastIndex(({ depth }) => depth < node.depth);
          if (parent >= 0) go(parent);
        } else if (event.key.length === 1 && event.key !== ' ') {
          const match = find(event.key, index, event.timeStamp);
          if (match !== undefined) go(match);
        } else return;
        // Reached by every key handled above, even if it led nowhere; other keys have returned and
        // keep their usual effect.
        event.preventDefault();
      }}
    >
      {(index) => {
        const node = nodes[index];
        if (!node) return null;
        return (
          <TreeRow
            node={node}
            current={node.id === selected}
            onClick={() => press(node)}
            {...row?.(node)}
          />
        );
      }}
    </VirtualRows>
  );
}

type TreeRowProps = Omit<ComponentProps<'div'>, 'title'> &
  Partial<RowParts> & {
    node: TreeNode;
    tools?: ReactNode;
    tip?: string;
    current?: boolean;
    dropping?: boolean;
  };

function TreeRow({
  node,
  lead,
  title,
  second,
  note,
  end,
  tools,
  tip,
  current,
  dropping,
  className,
  style,
  ...rest
}: TreeRowProps) {
  // It is 0 for the one row where Tab arrives and -1 for the others. VirtualRows looks for that 0
  // when it moves the focus, so the row must pass it on.
  const tabIndex = use(RowStop);
  return (
    <div
      role="treeitem"
      tabIndex={tabIndex}
      aria-level={node.depth + 1}
      aria-expanded={node.expanded}
      aria-selected={Boolean(current)}
      title={tip}
      data-drop={dropping || undefined}
      {...rest}
      {...rowLook({ second, depth: node.depth }, className, style)}
    >
      {node.expanded === undefined ? lead : <Caret />}
      <span className="row-title">
        {title ?? node.name}
        {second && <small>{second}</small>}
      </span>
      <RowTail {...{ note, tools, end }} />
    </div>
  );
}
