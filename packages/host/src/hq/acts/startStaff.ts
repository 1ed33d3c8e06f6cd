/*
 * Registers the handlers through which a client changes the company, its agents and its records,
 * and returns one Stop for all of them. Most handlers pass the request on to a function that works
 * on the log; those written out here read a README, detect stacks or copy a report's file. Grants
 * are taken from the company record at each request, so a handler sees the folders as they stand
 * then. The write listener and the save handler share one store of company versions.
 */
import { done, failure, IPC, messageOf, type Stop, stopAll } from '@brenvik/shared-types';
import { isInFolder } from '../../agents/mayAct';
import type { HostCore } from '../../hostCore';
import type { CompanyLog } from '../companyLog';
import { createCompanyVersions } from '../companyVersions';
import { checkFolder, copyInto, descriptionIn, readmeIn } from '../folders';
import { readTraits, stacksOf } from '../stacks';
import { clearChat, clearLog, clearRecords } from './clearRecords';
import { saveCompany } from './saveCompany';
import { deleteAgent, saveAgent, seedTeam } from './staff';

/** What the user changes about the company, its people and its records. */
export function startStaff(
  { router, stateDir }: Pick<HostCore, 'router' | 'stateDir'>,
  log: CompanyLog,
): Stop {
  const versions = createCompanyVersions();
  const grants = () => log.record('company')?.grants ?? [];
  function noteVersion() {
    const company = log.record('company');
    if (company) versions.note(company);
  }
  // The listener below is tied to writes, so a company that is on record already has to be noted
  // here.
  noteVersion();

  return stopAll([
    log.onWrite(({ records }) => records.includes('company') && noteVersion()),
    router.register(IPC.hq.saveCompany, ({ clientId }, company) =>
      saveCompany({ log, stateDir, versions }, clientId, company),
    ),
    router.register(IPC.hq.saveAgent, (_, agent) => saveAgent(log, agent)),
    router.register(IPC.hq.deleteAgent, (_, id) => deleteAgent(log, id)),
    router.register(IPC.hq.seedTeam, () => seedTeam(log)),
    router.register(IPC.hq.clearRecords, (_, asked) => clearRecords(log, asked)),
    router.register(IPC.hq.clearLog, () => clearLog(log)),
    router.register(IPC.hq.clearChat, (_, agentId) => clearChat(log, agentId ?? null)),
    router.register(IPC.hq.checkFolder, (_, roomId, folder) =>
      checkFolder(roomId, folder, { stateDir, grants: grants() }),
    ),
    router.register(IPC.hq.describeProject, async (_, folder) => {
      // A read that throws becomes undefined, while an empty README would stay an empty string.
      // Neither gives a description, but the two lead to different messages below.
      const readme = await readmeIn(folder).catch(() => undefined);
      const text = readme && descriptionIn(readme);
      if (text) return { ...done, text };
      return failure(
        readme === undefined
          ? 'This project has no README. Write a line yourself.'
          : 'The README does not say what the project is. Write a line yourself.',
      );
    }),
    router.register(IPC.hq.detectStacks, async (_, projectId) => {
      const path = grants().find((grant) => grant.projectId === projectId)?.path;
      return { stacks: path ? stacksOf(await readTraits(path)) : [] };
    }),
    router.register(IPC.hq.saveToFolder, async (_, { itemId, file, folder }) => {
      // File and folder both come from the request, so each must match a record: the file an
      // attachment of this item, the folder one given to the item's project. An unknown item
      // leaves `isAttached` undefined and ends at the first refusal.
      const item = log.office().inbox.find(({ id }) => id === itemId);
      const grant = grants().find(({ projectId }) => projectId === item?.projectId);
      const isAttached = item?.attachments?.some(({ path }) => path === file);
      const isGiven = grant?.folders?.some(({ path }) => path === folder);
      if (!isAttached) return failure('This file does not belong to the report.');
      if (!isGiven) return failure('This folder was not given to the room.');
      // Agents can put links into the room after the report.
      if (!(await isInFolder(grant?.path ?? folder, file)))
        return failure('This file leads out of the room.');
      try {
        return { ...done, path: await copyInto(folder, file) };
      } catch (error) {
        return failure(`The file could not be copied: ${messageOf(error)}`);
      }
    }),
  ]);
}
