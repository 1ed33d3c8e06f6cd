/*
 * Puts the three memory sections on one page and supplies the list of open projects to the one
 * that needs it. The list is read from the saved state through useRepeated, while the other two
 * sections read their own data.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { basename } from '../../app/format';
import { useRepeated } from '../../app/useRepeated';
import { ProfileSections } from './ProfileSections';
import { type OpenProject, ProjectContextSection } from './ProjectContextSection';
import { WorkTrackingSection } from './WorkTrackingSection';

/** What the assistant keeps about the user, the open projects and its work. */
export function AssistantMemorySettings() {
  const [projects, setProjects] = useState<readonly OpenProject[]>([]);
  useRepeated(async () => {
    const state = await bridge.state?.load?.().catch(() => undefined);
    // No answer counts as no open projects.
    const open = state?.openProjects ?? [];
    setProjects(
      open.map(({ projectPath, projectName }) => ({
        path: projectPath,
        name: projectName || basename(projectPath),
      })),
    );
  }, undefined);
  return (
    <>
      <ProfileSections />
      <ProjectContextSection projects={projects} />
      <WorkTrackingSection />
    </>
  );
}
