import type { ReplySegment, TraceActivityStep } from '@brenvik/shared-types';

type Steps = readonly TraceActivityStep[];

/** A part of what happened before the answer: a remark of the agent, or the steps that it took. */
export type StoryPart =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'steps'; readonly steps: Steps };

interface Turn {
  /** Missing for a reply whose text and steps are not kept in their order. */
  readonly story?: readonly StoryPart[];
  readonly answer: string;
}

/** The last text of a reply is its answer. What comes before it tells how the agent got there. */
export function turnStory(
  segments: readonly ReplySegment[] | undefined,
  steps: Steps,
  content: string,
): Turn {
  if (!segments?.length) return { answer: content };
  const last = segments.at(-1);
  const answer = last?.kind === 'text' ? last.text : '';
  const byId = new Map(steps.map((step) => [step.id, step]));
  const story = (last?.kind === 'text' ? segments.slice(0, -1) : segments).flatMap(
    (segment): StoryPart[] => {
      if (segment.kind === 'text') return segment.text.trim() ? [segment] : [];
      const taken = segment.stepIds.flatMap((id) => byId.get(id) ?? []);
      return taken.length > 0 ? [{ kind: 'steps', steps: taken }] : [];
    },
  );
  return { story, answer };
}
