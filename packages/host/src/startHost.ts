/*
 * Starts the services of the host one after another and joins their stops into a single one. The
 * services get the same HostCore, and through it they register their calls and reach what the
 * others offer. The order of the list is therefore part of the behaviour: a new service belongs
 * below those it needs while it starts.
 */
import { type Stop, stopAll } from '@brenvik/shared-types';
import { startAgentRuns } from './agents/runs/startAgentRuns';
import { startAgents } from './agents/startAgents';
import { startAssistant } from './assistant/startAssistant';
import { startChatFiles } from './chat/startChatFiles';
import { startChatTurns } from './chat/startChatTurns';
import { startClients } from './clients/startClients';
import { startPlace } from './clients/startPlace';
import { startFileLists } from './files/startFileLists';
import { startFiles } from './files/startFiles';
import { startWatcher } from './files/startWatcher';
import { startGit } from './git/startGit';
import type { HostCore, StartService } from './hostCore';
import { startHq } from './hq/startHq';
import { startLanguageServers } from './lsp/startLanguageServers';
import { startMemory } from './memory/startMemory';
import { startMoving } from './moving/startMoving';
import { startPlugins } from './plugins/startPlugins';
import { startProjects } from './projects/startProjects';
import { startWorkspaces } from './projects/startWorkspaces';
import { startAiFeatures } from './providers/startAiFeatures';
import { startProviders } from './providers/startProviders';
import { startProjectRunner } from './runner/startProjectRunner';
import { startSearch } from './search/startSearch';
import { startSecrets } from './state/startSecrets';
import { startSettings } from './state/startSettings';
import { startState } from './state/startState';
import { startTerminals } from './terminal/startTerminals';
import { startInlineEdits } from './texts/startInlineEdits';
import { startTexts } from './texts/startTexts';

/** Later ones may ask the earlier ones; the stops run the other way round. */
const SERVICES: readonly StartService[] = [
  startState,
  startSettings,
  startSecrets,
  startClients,
  startPlace,
  startAgents,
  startAgentRuns,
  startWorkspaces,
  startProjects,
  startFiles,
  startFileLists,
  startWatcher,
  startSearch,
  startLanguageServers,
  startGit,
  startTerminals,
  startProjectRunner,
  startProviders,
  startAiFeatures,
  startTexts,
  startInlineEdits,
  startMemory,
  startMoving,
  startPlugins,
  (core) => startChatTurns(core),
  startChatFiles,
  (core) => startAssistant(core),
  (core) => startHq(core),
];

/**
 * Nothing is awaited between two services, so what a later one needs must be ready when the
 * earlier start returns. A start that throws ends the loop, and the caller gets no Stop; expected
 * failures are for the service itself to handle, as startState does when its folders cannot be
 * made.
 */
export function startServices(core: HostCore): Stop {
  // The stops come out in the order of the list, which lets them be run backwards.
  return stopAll(SERVICES.map((start) => start(core)));
}
