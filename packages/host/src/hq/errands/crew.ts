/*
 * Asks someone who reads a project or a room whom it needs, and turns the answer into new people
 * on its team. `ask` builds the brief and the check of the answer. `finish` looks up the grant
 * again, sifts the needs, lets staffProject choose the people, and returns their news and records
 * together with the welcomes and a message to the user. The caller stores all of it in one write
 * with the removal of the errand.
 */
import { DEVELOPER_TRACKS, HIRE_ROLES, isSpaceRoom, textOf } from '@brenvik/shared-types';
import { actionsOf, answerForm } from '../briefs/answer';
import { quoted, READING, sections } from '../briefs/facts';
import type { News } from '../companyLog';
import { assistantOf, grantOf, teamOf } from '../people';
import { handOff, staffProject, type Wish } from '../staffing/hiring';
import type { ErrandKind } from './errandKind';
import type { Crew } from './errands';

const MOST_PEOPLE = 8;
/**
 * Projects with code are offered these roles, and rooms the others. `finish` sifts by the same two
 * lists, so a role from the wrong one is dropped.
 */
const ENGINEERS = HIRE_ROLES.filter(({ group }) => group === 'engineering');
const OTHERS = HIRE_ROLES.filter(({ group }) => group !== 'engineering');

/**
 * Both examples go into the brief as the form of an answer. Their roles must be on the list of
 * that place, or an agent that copies them names people whom `finish` drops.
 */
const codeExample = {
  reply: 'A small web app with a server. Two developers can review each other.',
  actions: [
    {
      type: 'need',
      role: 'developer',
      focus: 'frontend-web',
      knows: 'The pages lie in src/pages.',
    },
    { type: 'need', role: 'developer', focus: 'backend-api', knows: 'The server is one file.' },
    { type: 'need', role: 'qa', knows: '"npm start" opens the app.' },
  ],
};
const roomExample = {
  reply: 'Someone writes, and someone reads it before the user does.',
  actions: [
    { type: 'need', role: 'writer', knows: 'The readers are gardeners.' },
    { type: 'need', role: 'custom', skill: 'translation', knows: 'From German to English.' },
  ],
};

/** Someone who has read the project says whom it needs. The assistant brings them, and they hear what they should know. */
export const crew: ErrandKind<Crew> = {
  ask({ log, errand }) {
    // The grant may be gone. The brief then takes the wording for code with an empty team, and
    // `finish` ends the errand without hiring.
    const grant = grantOf(log, errand.projectId);
    const isRoom = grant !== undefined && isSpaceRoom(grant);
    const roles = (isRoom ? OTHERS : ENGINEERS).map(({ id, line }) => `${id}: ${line}`);
    const tracks = DEVELOPER_TRACKS.map(({ id }) => id).join(', ');
    const team = grant ? teamOf(log, grant).map(({ name, role }) => `${name}, ${role}`) : [];
    return {
      may: READING,
      brief: sections(
        isRoom
          ? 'This room has work that is no code. Say whom it needs: as few people as possible. "role" is one of the list, and "skill" is a line of work.'
          : 'Read this project, and say whom its team needs besides those who are there: as few people as possible. Each change is built by one developer and reviewed by another, so there are at least two, and someone tries it in the running app. "role" is one of the list, and "focus" of a developer is one of its tracks.',
        quoted('project', [grant?.name, grant?.purpose].filter(Boolean).join('\n')),
        quoted('team', team.join('\n')),
        quoted('roles', roles.join('\n')),
        !isRoom && quoted('tracks', tracks),
        '"knows" is what this person should know about the project from the first day.',
        answerForm(isRoom ? roomExample : codeExample),
      ),
      // Naming nobody is accepted only if at least two are there already. A team of one and no
      // needs gives "It names nobody."
      check: (answer) =>
        actionsOf(answer, 'need').length > 0 || team.length > 1 ? undefined : 'It names nobody.',
    };
  },
  finish({ log, errand, agent, answer, connected }) {
    const grant = grantOf(log, errand.projectId);
    if (!grant) return {};
    const allowed = isSpaceRoom(grant) ? OTHERS : ENGINEERS;
    // The fields come from a model and may be missing or of another type. What has no text becomes
    // an empty string.
    const text = (value: unknown) => textOf(value)?.trim().slice(0, 2000) ?? '';
    // Roles are sifted before the cut. Of ten needs with three unknown roles among the first
    // eight, seven are left; cutting first would leave five.
    const wishes = actionsOf(answer, 'need')
      .map(
        ({ role, focus, stack, skill, knows }): Wish => ({
          ...{ role: text(role), focus: text(focus), stack: text(stack), skill: text(skill) },
          knowledge: text(knows),
        }),
      )
      .filter(({ role }) => allowed.some(({ id }) => id === role))
      .slice(0, MOST_PEOPLE);
    const staffed = staffProject(log, grant, wishes, connected);
    // staffProject returns its reason as a string when it fails. Thrown here, it counts as a
    // failed try: the engine asks again after a pause, and after the last try the user gets a
    // report.
    if (typeof staffed === 'string') throw new Error(`The team could not be built: ${staffed}.`);
    const { people, news = [], records } = staffed;
    // People and wishes are matched by position, so this needs staffProject to return the people
    // in the order of the wishes, with none left out between. Otherwise someone is told what was
    // meant for another. A wish without knowledge gives no welcome.
    const welcomes = people.flatMap(({ id }, index): News[] => {
      const knowledge = wishes[index]?.knowledge;
      return knowledge ? [handOff(agent.id, id, knowledge, grant.projectId)] : [];
    });
    // In a company without an assistant, the one who read the project tells the user.
    const from = assistantOf(log)?.id ?? agent.id;
    const names = people.map(({ name, role }) => `${name}, ${role}`).join('; ');
    const body = `New on ${grant.name}: ${names || 'nobody'}. ${answer.reply}`.trim();
    const told: News = {
      kind: 'crew.message',
      message: {
        ...{ id: `staffed-${errand.id}-${log.lastSeq()}`, from, to: 'user', kind: 'status', body },
        ...{ aside: true, crewRunId: `crew-${grant.projectId}` },
      },
    };
    // The news of the hires comes before the messages that are addressed to them.
    return { news: [...news, ...welcomes, told], records };
  },
};
