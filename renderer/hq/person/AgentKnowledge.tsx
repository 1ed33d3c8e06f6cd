/*
 * Shows what an agent knows, in sections by source: maps and lessons by project, what the user
 * told them about their home project, lessons from one-to-ones, and what they learned lately. The
 * agent prop is the source of truth; only a text being typed is held locally, in SavedText. Each
 * edit goes up through a callback to save, which sends the whole agent to hqActions.updateAgent.
 * The new value then has to come back through the props to be shown as saved.
 */
import type { HqCompany, OfficeState, ProjectMap, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { counted } from '../../app/format';
import { hqActions } from '../store/hqActions';
import { boundHomeProject } from '../store/hqState';
import { officeTime } from '../store/labels';
import './AgentKnowledge.css';
import { placeName } from './agentFacts';
import { learnedText, lineCount, updatedAgo, withMapText } from './knowledge';

interface AgentKnowledgeProps {
  agent: StaffAgent;
  company: HqCompany;
  office: OfficeState;
}

const LEARNED_SHOWN = 5;

/** What the agent has learned and was told. The user can correct it, and each correction is saved at once. */
export function AgentKnowledge({ agent, company, office }: AgentKnowledgeProps) {
  const { id, name, maps = {}, lessons = [], knowledge = '' } = agent;
  // Without a home, the field for what they were told is not shown, even if the agent has such
  // knowledge.
  const home = boundHomeProject(agent, company);
  const nameOf = (projectId: string) => placeName(company.grants, projectId);
  const known = Object.entries(maps);
  // Counts both kinds of lessons: 2 of the agent's own, a map with 3 and a map without any make 5.
  const lessonCount =
    lessons.length + known.reduce((sum, [, map]) => sum + (map.lessons?.length ?? 0), 0);
  // A count of zero leaves false here, which the header filters out before joining.
  const summary = [
    known.length > 0 && counted(known.length, 'project'),
    lessonCount > 0 && counted(lessonCount, 'lesson'),
  ];
  // Cuts after filtering, so events of other agents do not use up the five places. The last of
  // them comes first.
  const learned = office.seen
    .filter((event) => event.kind === 'agent.learned')
    .filter(({ agentId }) => agentId === id)
    .slice(-LEARNED_SHOWN)
    .toReversed();

  // Lays the change over the agent of this render. A field that is not in the change is sent back
  // as it was at that moment.
  const save = (change: Partial<StaffAgent>) => hqActions.updateAgent({ ...agent, ...change });
  const saveMap = (projectId: string, map: ProjectMap | undefined) => {
    // Without a map the project's key itself is removed, not set to undefined, so the project
    // leaves the list and the count. Its lessons go too, as they are part of the map.
    const { [projectId]: _old, ...others } = maps;
    save({ maps: map ? { ...maps, [projectId]: map } : others });
  };

  return (
    <div className="knowledge">
      <header>
        <b>What {name} knows</b>
        <span className="label">{summary.filter(Boolean).join(' · ')}</span>
      </header>
      {known.length === 0 && lessons.length === 0 && !knowledge && !home && (
        <p className="soft">
          Nothing yet. At the end of their first piece of work on a project they write their map of
          it — where things are, how it is run, what to watch for — and it shows here.
        </p>
      )}
      {known.map(([projectId, map]) => (
        <section key={projectId} aria-label={nameOf(projectId)}>
          <p className="knowledge-head">
            <b>{nameOf(projectId)}</b>
            <span className="label">
              {map.text ? `${lineCount(map.text)} lines` : 'no map yet'}
              {map.updatedAt > 0 && ` · updated ${updatedAgo(map.updatedAt)}`}
            </span>
            <Button
              small
              kind="quiet"
              title="Forget their map and lessons for this project"
              onClick={() => saveMap(projectId, undefined)}
            >
              Forget
            </Button>
          </p>
          <SavedText
            key={map.text}
            label={`Map of ${nameOf(projectId)}`}
            saved={map.text}
            rows={Math.min(Math.max(map.text.split('\n').length + 1, 3), 14)}
            className="code"
            placeholder="Their map: a path and what is there, how to run or test it, a convention, a trap."
            onSave={(text) => saveMap(projectId, withMapText(map, text))}
          />
          <Lessons
            lessons={map.lessons ?? []}
            onChange={(next) => saveMap(projectId, { ...map, lessons: next })}
          />
        </section>
      ))}
      {home && (
        <section>
          <h4 className="label">What they were told about {nameOf(home)}</h4>
          <SavedText
            key={knowledge}
            label={`What they were told about ${nameOf(home)}`}
            saved={knowledge}
            rows={3}
            placeholder={`The product, its users, the parts of ${nameOf(home)} they own, conventions the code does not show…`}
            onSave={(text) => save({ knowledge: text || undefined })}
          />
        </section>
      )}
      {lessons.length > 0 && (
        <section>
          <h4 className="label">From one-to-ones with their lead — on every project</h4>
          <Lessons lessons={lessons} onChange={(next) => save({ lessons: next })} />
        </section>
      )}
      {learned.length > 0 && (
        <section>
          <h4 className="label">Learned lately</h4>
          <ul>
            {learned.map((event) => (
              <li key={`${event.runId}-${event.seq}`}>
                <span className="label">{officeTime(event.ts)}</span>
                <span>{learnedText(event, nameOf(event.projectId))}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  );
}

interface SavedTextProps {
  label: string;
  saved: string;
  /**
   * For a map, one more than its lines but from 3 to 14: an empty map gets 3 rows, and one of 20
   * lines gets 14.
   */
  rows: number;
  placeholder: string;
  className?: string;
  /**
   * Gets the trimmed text, which is empty when the user has cleared the field. For knowledge, the
   * caller turns that into undefined.
   */
  onSave: (text: string) => void;
}

/** A text that is saved when the user leaves the field. */
function SavedText({ label, saved, onSave, ...rest }: SavedTextProps) {
  // Reads saved only when the field is mounted. The callers therefore use the saved text as the
  // key: when it changes, a new field starts with the new text, and anything typed but not yet
  // saved is dropped.
  const [text, setText] = useState(saved);
  return (
    <TextArea
      {...rest}
      label={label}
      labelHidden
      dir="auto"
      spellCheck={false}
      value={text}
      onChange={setText}
      onBlur={() => {
        // The first test keeps an untouched text from being saved just because it has blanks
        // around it. The second skips an edit that only added such blanks: 'a' changed to 'a '
        // saves nothing.
        if (text !== saved && text.trim() !== saved) onSave(text.trim());
      }}
    />
  );
}

interface LessonsProps {
  lessons: readonly string[];
  /**
   * Gets the whole new list, not the lesson that was removed.
   */
  onChange: (lessons: readonly string[]) => void;
}

/**
 * With no lessons this gives false, which React renders as nothing. Removal goes by index, so of
 * two equal lessons only the clicked one goes, and toSpliced copies the list instead of changing
 * the agent's own.
 */
const Lessons = ({ lessons, onChange }: LessonsProps) =>
  lessons.length > 0 && (
    <ul>
      {lessons.map((lesson, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two lessons may be the same
        <li key={index}>
          <span>{lesson}</span>
          <Button
            small
            kind="quiet"
            aria-label={`Forget: ${lesson}`}
            onClick={() => onChange(lessons.toSpliced(index, 1))}
          >
            Forget
          </Button>
        </li>
      ))}
    </ul>
  );
