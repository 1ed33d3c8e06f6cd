import type { CustomSkill } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

/** By project of an agent: which of the agent's skills it would use. */
export type SkillUsage = readonly { readonly name: string; readonly used: readonly string[] }[];

export const shortSha = (sha: string) => sha.slice(0, 7);

/** The skills that the company has added from a link. */
export function useCustomSkills() {
  const [skills, setSkills] = useState<readonly CustomSkill[]>([]);
  const [reading, setReading] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each reading asks again
  useEffect(() => {
    const visit = new AbortController();
    bridge.hq?.customSkills?.().then(
      (found) => {
        if (!visit.signal.aborted && Array.isArray(found)) setSkills(found);
      },
      () => {
        // The built-in skills can be chosen without them.
      },
    );
    return () => visit.abort();
  }, [reading]);
  return { skills, reload: () => setReading((count) => count + 1) };
}

/** Undefined until the first answer. */
export function useSkillsFor(agentId: string, skills: readonly string[]): SkillUsage | undefined {
  const [usage, setUsage] = useState<SkillUsage>();
  const list = JSON.stringify(skills);

  useEffect(() => {
    const visit = new AbortController();
    bridge.hq?.skillsFor?.({ agentId, skills: JSON.parse(list) }).then(
      (found) => {
        if (!visit.signal.aborted && Array.isArray(found)) setUsage(found);
      },
      () => {
        // The skills are shown without the projects that use them.
      },
    );
    return () => visit.abort();
  }, [agentId, list]);
  return usage;
}
