/*
 * Draws a tag for each person who has something to show, and a card for the one under the pointer.
 * React supplies only the content: each element is handed to the tag layer together with the
 * agent's or tag's id. Tags open on pointer down, with a click handler left for activation without
 * a pointer. Both ways end in openTag, which the list of people uses too.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { useCallback } from 'react';
import { hqActions } from '../store/hqActions';
import { POSITION_LABELS } from '../store/labels';
import type { FloorTag } from './floorTags';
import type { TagLayer } from './tagLayer';

interface FloorTagsProps {
  tags: readonly FloorTag[];
  layer: TagLayer;
  hovered: StaffAgent | undefined;
}

/** What people say and do, above their heads. The keyboard has the list of the same people instead. */
export function FloorTags({ tags, layer, hovered }: FloorTagsProps) {
  return (
    <div className="floor-tags">
      {tags.map((tag) => (
        <Tag key={tag.id} tag={tag} layer={layer} />
      ))}
      {hovered && <HoverCard key={hovered.id} agent={hovered} layer={layer} />}
    </div>
  );
}

/**
 * In pixels of the browser window, as pointer events and element boxes report them.
 */
interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}
export const openTag = ({ kind, id }: Pick<FloorTag, 'kind' | 'id'>, at?: ScreenPoint) =>
  kind === 'talk' ? hqActions.talkWith(id, at) : hqActions.selectAgent(id, at);

function Tag({ tag, layer }: { tag: FloorTag; layer: TagLayer }) {
  const { id, kind, name, state, text } = tag;
  // Kept the same between renders, because React detaches and attaches a ref again whenever its
  // function changes. The element would otherwise be handed to the layer anew on every render.
  const place = useCallback(
    (element: HTMLElement | null) => (element ? layer.addTag(id, element) : undefined),
    [layer, id],
  );
  return (
    <button
      ref={place}
      type="button"
      tabIndex={-1}
      className={`hq3d-card hq3d-tag hq3d-tag--${kind}`}
      title={
        kind === 'talk' ? `${name} said something to you — open the conversation` : `Open ${name}`
      }
      onPointerEnter={() => layer.pin(id)}
      onPointerLeave={() => layer.pin(undefined)}
      onPointerDown={(event) => {
        // Only the main button opens a tag. The others go on to whatever else handles them.
        if (event.button !== 0) return;
        event.preventDefault();
        // Keeps the press from also reaching handlers of the elements around the tag.
        event.stopPropagation();
        openTag(tag, { x: event.clientX, y: event.clientY });
      }}
      onClick={({ detail, currentTarget }) => {
        // A pointer has opened it already.
        if (detail > 0) return;
        // A click without a pointer has a detail of 0 and no useful position, so the middle of the
        // lower edge is used: left 100 and width 80 give x = 140.
        const { left, width, bottom } = currentTarget.getBoundingClientRect();
        openTag(tag, { x: left + width / 2, y: bottom });
      }}
    >
      <span>
        <b>{name}</b> <em>{state}</em>
      </span>
      <span>{text}</span>
    </button>
  );
}

/**
 * Typed loosely so that a missing position can be looked up too. It is simply not found.
 */
const WITH_SPECIALTIES: readonly unknown[] = ['developer', 'team-lead'];

/**
 * Keyed by the agent's id in the parent, so pointing at somebody else mounts a new card and
 * registers it under the new id.
 */
function HoverCard({ agent, layer }: { agent: StaffAgent; layer: TagLayer }) {
  const { id, name, role, position, specialties = [] } = agent;
  const place = useCallback(
    (element: HTMLElement | null) => (element ? layer.addCard(id, element) : undefined),
    [layer, id],
  );
  // The role is shown only for agents without a position.
  const label = position ? POSITION_LABELS[position] : role;
  // Both conditions are needed: without the second, a developer with no specialties would get a
  // separator with nothing after it.
  const areas = WITH_SPECIALTIES.includes(position) && specialties.length > 0;
  return (
    <div ref={place} className="hq3d-card hq3d-hover">
      <b>{name}</b> {label}
      {areas && ` · ${specialties.join(', ')}`}
    </div>
  );
}
