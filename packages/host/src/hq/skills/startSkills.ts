/*
 * Lets the user preview a skill, add it, remove it, and see which skills suit a person's projects.
 * A preview fetches the skill and holds it in memory under a token; adding takes that token and
 * stores the very texts that were shown, without fetching again. The files live in a folder for
 * each skill under the log's folder, while the log's records hold the short description and who
 * has the skill. Previews are lost when the process ends.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  type CustomSkill,
  defaultSkills,
  done,
  failure,
  IPC,
  messageOf,
  type SkillPreview,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER } from '@brenvik/state';
import type { HostCore } from '../../hostCore';
import type { CompanyLog } from '../companyLog';
import { readTraits, usesSkill } from '../stacks';
import { type FoundSkill, findSkill } from './previewSkill';

const PREVIEWS_KEPT = 5;

const folderOf = (log: CompanyLog, id: string) => join(log.folder, 'skills', id);
/**
 * Leaves out texts and flags: the record stays small, and the texts are stored as files.
 */
const recordOf = ({ id, name, when, source, license }: FoundSkill): CustomSkill => ({
  ...{ id, name, when, source },
  ...(license && { license }),
});

/** The text of a skill that the company has added, for the briefs of its people. */
export const readAddedSkill = (log: CompanyLog, id: string) =>
  readFile(join(folderOf(log, id), 'SKILL.md'), 'utf8').catch(() => undefined);

/** Skills from the internet are text. They are kept as they were shown, and nothing in them is run. */
export function startSkills({ router }: HostCore, log: CompanyLog): Stop {
  /** By token, the newest last. */
  const previews = new Map<string, FoundSkill>();
  // Read from the log at each use, because the handlers wait for disk and network in between and
  // an older list could undo another change.
  const skills = () => log.record('skills') ?? [];

  async function changesTo(found: FoundSkill): Promise<Pick<SkillPreview, 'changes'>> {
    const known = skills().find(({ id }) => id === found.id);
    // No changes field at all means that the skill is new; three empty lists mean that it is known
    // and the same.
    if (!known) return {};
    // The file holds pairs of path and text, as keep writes them, which is the form that Map
    // takes.
    const old = new Map<string, string>(
      JSON.parse(await readFile(join(folderOf(log, found.id), 'files.json'), 'utf8')),
    );
    const paths = found.files.map(({ path }) => path);
    return {
      changes: {
        added: paths.filter((path) => !old.has(path)),
        changed: found.files
          .filter(({ path, text }) => old.has(path) && old.get(path) !== text)
          .map(({ path }) => path),
        removed: [...old.keys()].filter((path) => !paths.includes(path)),
      },
    };
  }

  async function keep(found: FoundSkill) {
    const folder = folderOf(log, found.id);
    // Written beside the final folder under a random name, so a write that fails leaves the stored
    // skill untouched, and the rename at the end stays within one folder.
    const copy = `${folder}-${randomUUID()}`;
    for (const { path, text } of found.files) {
      const file = join(copy, path);
      await mkdir(dirname(file), { recursive: true, mode: PRIVATE_FOLDER });
      await writeFile(file, text, { mode: PRIVATE_FILE });
    }
    const files = found.files.map(({ path, text }) => [path, text]);
    await writeFile(join(copy, 'files.json'), JSON.stringify(files), { mode: PRIVATE_FILE });
    // The old folder has to go first, as a rename does not replace a folder that has files in it.
    // This also drops files that the new version no longer has.
    await rm(folder, { recursive: true, force: true });
    await rename(copy, folder);
  }

  return stopAll([
    router.register(IPC.hq.customSkills, skills),
    router.register(IPC.hq.previewSkill, async (_, pasted) => {
      const answer = await findSkill(pasted);
      if (!answer.success) return answer;
      const { skill: found } = answer;
      const token = randomUUID();
      previews.set(token, found);
      // A Map keeps the order of insertion, so its first key is the oldest preview. The sixth
      // preview pushes out the first.
      const [oldest] = previews.keys();
      if (previews.size > PREVIEWS_KEPT && oldest) previews.delete(oldest);
      const { entry, flags } = found;
      const files = found.files.map(({ path, text }) => ({ path, bytes: Buffer.byteLength(text) }));
      // If the stored files cannot be read or parsed, the preview appears without changes instead
      // of failing.
      const changes = await changesTo(found).catch(() => ({}));
      return {
        ...done,
        preview: { ...recordOf(found), ...{ token, flags, entry, files }, ...changes },
      };
    }),
    router.register(IPC.hq.addSkill, async (_, token) => {
      const found = previews.get(token);
      if (!found) return failure('This preview is no longer there. Preview the skill again.');
      try {
        await keep(found);
      } catch (error) {
        return failure(`The skill could not be stored: ${messageOf(error)}`);
      }
      const skill = recordOf(found);
      const others = skills().filter(({ id }) => id !== skill.id);
      // Comes after the files are stored, so the record never names a skill whose storing failed.
      // Filtering by id above makes a second adding replace the first.
      log.write([], { skills: [...others, skill] });
      // The token is used up only on success; after a failed write the user can try again with it.
      previews.delete(token);
      return { ...done, skill };
    }),
    router.register(IPC.hq.removeSkill, async (_, id) => {
      // An id that is not on record ends here, so the deletion below reaches only the folder of a
      // known skill.
      if (!skills().some((skill) => skill.id === id)) return done;
      const roster = log.record('roster') ?? [];
      const having = roster.filter((agent) => agent.skills?.includes(id));
      // Skills and roster change in one write, so nobody is left with a skill that the list no
      // longer has.
      log.write(
        having.map(({ id: agentId }) => ({ kind: 'agent.updated', agentId })),
        {
          skills: skills().filter((skill) => skill.id !== id),
          roster: roster.map((agent) =>
            having.includes(agent)
              ? { ...agent, skills: agent.skills?.filter((skill) => skill !== id) }
              : agent,
          ),
        },
      );
      await rm(folderOf(log, id), { recursive: true, force: true }).catch(() => {}); // nobody reads it now
      return done;
    }),
    router.register(IPC.hq.skillsFor, async (_, { agentId, skills: asked }) => {
      const agent = log.record('roster')?.find(({ id }) => id === agentId);
      // A list that was passed wins even when it is empty; the person's defaults count only when
      // none came.
      const wanted = Array.isArray(asked) ? asked : agent ? defaultSkills(agent) : [];
      const grants = log.record('company')?.grants ?? [];
      const own = grants.filter(({ team, path }) => path && team.includes(agentId));
      return Promise.all(
        own.map(async ({ name, path = '' }) => {
          const traits = await readTraits(path);
          return { name, used: wanted.filter((id) => usesSkill(traits, id)) };
        }),
      );
    }),
  ]);
}
