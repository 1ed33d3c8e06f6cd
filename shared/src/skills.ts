/*
 * Turns a selection of skill ids into one merged set of guidance. `findSkills` walks from each id
 * through the skills it extends, and `buildDerivedSkillContext` then takes each skill's texts and
 * lists, or their overrides, and joins them field by field in that order. Overrides apply per
 * skill before the merge, so they leave the guidance of the other skills alone. Blank texts and
 * empty lists become undefined on the way, so a caller can test a field for presence alone. No
 * state outlives a call.
 */
import { normalizeSkillIds, type SkillSelection } from '@brenvik/shared-types';
import { BUILT_IN_SKILLS, type BuiltInSkill, type SkillReference } from './built-in-skills';

export { BUILT_IN_SKILLS, type BuiltInSkill, type SkillReference };

/** What the caller puts in place of one skill's own texts and lists. Empty values change nothing. */
export interface SkillOverride {
  readonly pmPrompt?: string;
  readonly plannerPrompt?: string;
  readonly developerPrompt?: string;
  readonly reviewerPrompt?: string;
  readonly qaPrompt?: string;
  readonly acceptanceCriteria?: string;
  readonly techContext?: string;
  readonly testStrategy?: string;
  readonly qualityGates?: readonly string[];
  readonly relatedGlobs?: readonly string[];
  readonly references?: readonly SkillReference[];
  readonly tags?: readonly string[];
}

/** By skill id. */
export type SkillOverrides = Readonly<Record<string, SkillOverride | undefined>>;

/** The guidance of all selected skills, merged. */
export interface DerivedSkillContext {
  /** Parents stand before the skills that extend them. */
  readonly skills: readonly BuiltInSkill[];
  readonly prompts?: BuiltInSkill['prompts'];
  readonly prefill?: NonNullable<BuiltInSkill['prefill']>;
  readonly qualityGates?: readonly string[];
  readonly relatedGlobs?: readonly string[];
  readonly references?: readonly SkillReference[];
  readonly tags?: readonly string[];
}

/**
 * Built-in skills must stay first: `findSkill` stops at the first match, while the Map in
 * `findSkills` keeps the last entry for an id.
 */
export const getSkillLibrary = (customSkills: readonly BuiltInSkill[] = []): BuiltInSkill[] => [
  ...BUILT_IN_SKILLS,
  ...customSkills,
];

/** A built-in wins over a custom skill with its id here, while `findSkills` takes the custom one. */
export const findSkill = (
  id?: string | null,
  customSkills?: readonly BuiltInSkill[],
): BuiltInSkill | undefined =>
  id ? getSkillLibrary(customSkills).find((skill) => skill.id === id) : undefined;

/** The selected skills, each once and after the skills that it extends. */
export function findSkills(
  selection?: SkillSelection | null,
  customSkills?: readonly BuiltInSkill[],
): BuiltInSkill[] {
  const library = new Map(getSkillLibrary(customSkills).map((skill) => [skill.id, skill]));
  const entered = new Set<string>();
  const resolved: BuiltInSkill[] = [];

  // Entered skills are never entered again, so skills that extend each other end as well.
  function resolve(id: string) {
    const skill = library.get(id);
    if (!skill || entered.has(id)) return;
    entered.add(id);
    // Parents are pushed before the skill itself: with `c` extending `a` and `b`, which both
    // extend `x`, the result is x, a, b, c.
    skill.extends?.forEach(resolve);
    resolved.push(skill);
  }
  normalizeSkillIds(selection)?.forEach(resolve);
  return resolved;
}

export function buildDerivedSkillContext(
  selection?: SkillSelection | null,
  customSkills?: readonly BuiltInSkill[],
  overrides: SkillOverrides = {},
): DerivedSkillContext | undefined {
  const skills = findSkills(selection, customSkills);
  if (skills.length === 0) return undefined;

  const parts = skills.map((skill) => {
    // `Object.hasOwn` keeps a skill with an id such as `constructor` from picking up a member that
    // plain objects inherit.
    const override = Object.hasOwn(overrides, skill.id) ? (overrides[skill.id] ?? {}) : {};
    // With pm 'Plan a' and a planner override 'Plan a well', both stay as they are; a skill with
    // just one of the two gets it in both places.
    const pm = textOf(override.pmPrompt || skill.prompts.pm);
    const planner = textOf(override.plannerPrompt || skill.prompts.planner);
    return {
      // One role plans under two names, so each stands in for the other.
      pm: pm ?? planner,
      planner: planner ?? pm,
      developer: textOf(override.developerPrompt || skill.prompts.developer),
      reviewer: textOf(override.reviewerPrompt || skill.prompts.reviewer),
      qa: textOf(override.qaPrompt || skill.prompts.qa),
      acceptanceCriteria: textOf(override.acceptanceCriteria || skill.prefill?.acceptanceCriteria),
      techContext: textOf(override.techContext || skill.prefill?.techContext),
      testStrategy: textOf(override.testStrategy || skill.prefill?.testStrategy),
      qualityGates: filled(override.qualityGates, skill.qualityGates),
      relatedGlobs: filled(override.relatedGlobs, skill.relatedGlobs),
      references: filled(override.references, skill.references),
      tags: filled(override.tags, skill.tags),
    };
  });

  // The lists and sections follow the order of `skills`, so a parent's guidance comes before that
  // of the skill extending it.
  return {
    skills,
    prompts: unlessEmpty({
      pm: joinSections(parts.map((part) => part.pm)),
      planner: joinSections(parts.map((part) => part.planner)),
      developer: joinSections(parts.map((part) => part.developer)),
      reviewer: joinSections(parts.map((part) => part.reviewer)),
      qa: joinSections(parts.map((part) => part.qa)),
    }),
    prefill: unlessEmpty({
      acceptanceCriteria: joinSections(parts.map((part) => part.acceptanceCriteria)),
      techContext: joinSections(parts.map((part) => part.techContext)),
      testStrategy: joinSections(parts.map((part) => part.testStrategy)),
    }),
    qualityGates: mergeTexts(parts.flatMap((part) => part.qualityGates)),
    relatedGlobs: mergeTexts(parts.flatMap((part) => part.relatedGlobs)),
    references: mergeReferences(parts.flatMap((part) => part.references)),
    tags: mergeTexts(parts.flatMap((part) => part.tags)),
  };
}

export const buildMergedSkillContext = buildDerivedSkillContext;

export const buildMergedSkillPrompts = (...request: Parameters<typeof buildDerivedSkillContext>) =>
  buildDerivedSkillContext(...request)?.prompts;

export const buildMergedSkillPrefill = (...request: Parameters<typeof buildDerivedSkillContext>) =>
  buildDerivedSkillContext(...request)?.prefill;

const textOf = (value: string | undefined) => value?.trim() || undefined;

/**
 * The two lists are never mixed: a single override entry displaces the skill's whole own list.
 */
const filled = <Item>(override: readonly Item[] = [], own: readonly Item[] = []) =>
  override.length > 0 ? override : own;

/**
 * Once one text is filled, the object is returned with its undefined members still in it.
 */
const unlessEmpty = <Texts extends object>(texts: Texts): Texts | undefined =>
  Object.values(texts).some(Boolean) ? texts : undefined;

const orNone = <Item>(items: readonly Item[]) => (items.length > 0 ? items : undefined);

/**
 * Trimming comes before the Set, so 'Try it' and ' Try it ' count as one text, which stays where
 * it first stood.
 */
const mergeTexts = (texts: readonly (string | undefined)[]) =>
  orNone([...new Set(texts.flatMap((text) => textOf(text) ?? []))]);

/**
 * Sections lose their repeats too, so a prompt that two skills share word for word appears once.
 */
const joinSections = (texts: readonly (string | undefined)[]) => mergeTexts(texts)?.join('\n\n');

function mergeReferences(references: readonly SkillReference[]) {
  const seen = new Set<string>();
  return orNone(
    references.filter(({ type, value, description = '' }) => {
      // The JSON array keeps the three parts apart, so no two different references share a key,
      // and a missing description equals an empty one. The first of equal references is kept:
      // `add` returns the Set, which is truthy.
      const key = JSON.stringify([type, value, description]);
      return !seen.has(key) && seen.add(key);
    }),
  );
}
