/*
 * Shows the state of the workspace as a row of chips. The project, the warning about tools and the
 * servers appear only when there is something to tell, while the terminal count stays, even at 0.
 */
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { useAssistantStatus } from './useAssistantFacts';

/**
 * Follows the name of the model in the tooltip of the "no tools" chip.
 */
const NO_TOOLS = "this CLI was not given the assistant's tools, so it answers in one pass";

/** What runs in the workspace now. */
export function StatusStrip({ projectPath }: { projectPath: string }) {
  // The warning asks for `tools === false`, so a mode that is not known yet raises none. A
  // server's chip drops the scheme of its url, and reads "dev" when there is no url.
  const { project, branch, terminals, busy, running, mode, servers } =
    useAssistantStatus(projectPath);
  return (
    <div className="assistant-strip">
      {project && (
        <Chip title={projectPath} className="assistant-project">
          <span className="cut">{project}</span>
          {branch && <span className="faint cut">{branch}</span>}
        </Chip>
      )}
      <Chip title={running.join('\n') || undefined}>
        {terminals} term
        {busy > 0 && (
          <span className="tone" data-tone="warn">
            {busy} busy
          </span>
        )}
      </Chip>
      {mode?.tools === false && (
        <Chip tone="warn" title={`${mode.model} — ${NO_TOOLS}`}>
          no tools
        </Chip>
      )}
      {servers.map(({ project: owner, url }) => (
        <Chip key={`${owner} ${url}`} title={owner}>
          <Dot tone="success" />
          <span className="cut">{url?.replace(/^https?:\/\//, '') || 'dev'}</span>
        </Chip>
      ))}
    </div>
  );
}
