/*
 * Positions the tag elements and the hover card over the 3D picture by writing their styles
 * directly, without a React render. Elements register themselves and get back a function that
 * takes them out again. New anchors, a changed pin or a changed element size each start the same
 * placement pass, which works from the shared anchors, sizes and last places.
 */
import type { Stop } from '@brenvik/shared-types';
import type { TagAnchor } from '../office/scene/officeScene';
import { type PlacedTag, placeCard, placeTags } from './placeTags';

interface Size {
  readonly w: number;
  readonly h: number;
}
/**
 * Stands in for a width or height that is still measured as zero.
 */
const USUAL_SIZE: Size = { w: 180, h: 54 };

/** Keeps the tags above their people. They move with every frame, so React only says which there are. */
export function createTagLayer(floor: () => HTMLElement | null) {
  const tags = new Map<string, HTMLElement>();
  // Sizes come from the observer and are kept, so that a frame need not ask the browser for the
  // layout of each element.
  const sizes = new Map<Element, Size>();
  let anchors: readonly TagAnchor[] = [];
  // The result of the last pass is kept because a pinned tag takes its place from it.
  let placed: readonly PlacedTag[] = [];
  let pinnedId: string | undefined;
  let hovered: { readonly id: string; readonly card: HTMLElement } | undefined;

  const observer = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) {
      const [{ inlineSize: w = 0, blockSize: h = 0 } = {}] = borderBoxSize;
      sizes.set(target, { w, h });
    }
    place();
  });
  function sizeOf(element: HTMLElement): Size {
    // Before the observer has reported an element, its size is read directly.
    const { w, h } = sizes.get(element) ?? { w: element.offsetWidth, h: element.offsetHeight };
    return { w: w || USUAL_SIZE.w, h: h || USUAL_SIZE.h };
  }
  function watch(element: HTMLElement): Stop {
    observer.observe(element);
    return () => {
      observer.unobserve(element);
      sizes.delete(element);
    };
  }

  function place() {
    const host = floor();
    if (!host) return;
    const shown = anchors.flatMap(({ id, x, y, visible }) => {
      const tag = visible && tags.get(id);
      return tag ? [{ id, x, y, ...sizeOf(tag) }] : [];
    });
    // The pinned tag keeps its old box even when its person has moved or is no longer visible. A
    // tag that had no place in the last pass cannot be held and is placed like the others.
    const pinned = placed.find(({ id }) => id === pinnedId && tags.has(id));
    placed = placeTags(shown, { w: host.clientWidth, h: host.clientHeight }, pinned);
    const places = new Map(placed.map((box) => [box.id, box]));
    for (const [id, tag] of tags) {
      const box = places.get(id);
      const anchor = shown.find((one) => one.id === id);
      if (box) tag.classList.toggle('hq3d-card--beside', box.isBeside === true);
      // A pinned tag whose person is not shown has no anchor, so its tip stays as it was.
      if (box && anchor) pointAt(tag, anchor.x - box.x, box.w);
      // The box counts x from its middle while the style needs the left edge. A tag without a box
      // is hidden.
      moveTo(tag, box && { x: box.x - box.w / 2, y: box.top });
    }
    // The card comes last because it has to stand above the places just found.
    if (hovered) placeHovered(hovered.id, hovered.card);
  }
  function placeHovered(personId: string, card: HTMLElement) {
    const hasTag = placed.some(({ id }) => id === personId);
    const anchor = anchors.find(({ id, onScreen }) => id === personId && onScreen);
    // The card gives way when the person already has a tag, is off the screen, or while any tag is
    // pinned.
    if (!anchor || hasTag || pinnedId) return moveTo(card, undefined);
    const { x, top, w } = placeCard({ x: anchor.x, y: anchor.y, ...sizeOf(card) }, placed);
    moveTo(card, { x: x - w / 2, y: top });
  }

  return {
    /** The people have moved in the picture. */
    follow(next: readonly TagAnchor[]) {
      anchors = next;
      place();
    },
    /** A tag that the user points at stays where it is. */
    pin(id: string | undefined) {
      pinnedId = id;
      place();
    },
    addTag(id: string, tag: HTMLElement): Stop {
      tags.set(id, tag);
      const unwatch = watch(tag);
      return () => {
        unwatch();
        tags.delete(id);
        // A pin left behind by a removed tag would keep the hover card hidden.
        if (pinnedId === id) pinnedId = undefined;
      };
    },
    addCard(id: string, card: HTMLElement): Stop {
      // There is one card at a time, so the old one must be taken out before the next is added.
      hovered = { id, card };
      const unwatch = watch(card);
      return () => {
        unwatch();
        hovered = undefined;
      };
    },
  };
}
export type TagLayer = ReturnType<typeof createTagLayer>;

/** The tip stands above the person, also where the tag had to move aside. */
function pointAt({ style }: HTMLElement, aside: number, width: number) {
  // The tip stays 10 pixels inside the tag's ends. With a tag 100 wide at x 378 and the person at
  // 300, aside is -78 and the tip stops at -40.
  const furthest = width / 2 - 10;
  const tip = `${Math.round(Math.max(-furthest, Math.min(aside, furthest)))}px`;
  if (style.getPropertyValue('--tip') !== tip) style.setProperty('--tip', tip);
}

/** Without a place it is hidden. A style that stays the same is not written again. */
function moveTo(
  { style }: HTMLElement,
  at: { readonly x: number; readonly y: number } | undefined,
) {
  const visibility = at ? 'visible' : 'hidden';
  if (style.visibility !== visibility) style.visibility = visibility;
  // Whole pixels mean that movements too small to see cause no write. A hidden element keeps its
  // last position.
  const translate = at && `${Math.round(at.x)}px ${Math.round(at.y)}px`;
  if (translate && style.translate !== translate) style.translate = translate;
}
