import { homedir } from 'node:os';
import { join } from 'node:path';

const OPTION = '--chat-agent';
const SPEECH = '../packages/local-services/src/speech';

/** Always the same, because the background service outlives the app and this script. */
const SPEECH_PORT = 5194;

/**
 * With this option the app starts with a scripted model that works in chats and scripted speech models, in a profile of
 * its own. `packages/local-services/src/speech/speechProgram.ts` tells how to steer what is spoken. Answers the
 * environment of the app.
 */
export async function chatAgent() {
  const position = process.argv.indexOf(OPTION);
  if (position < 0) return {};
  process.argv.splice(position, 1);
  const { tsImport } = await import('tsx/esm/api');
  const agent = await tsImport('../tests/support/chatAgent.ts', import.meta.url);
  const stateDir = join(homedir(), '.brenvik-dev-chat-agent');
  // A second start hands its folder to the running app, which has an agent.
  if (!(await agent.hasChatAgent(stateDir))) {
    await agent.connectChatAgent(stateDir);
    const { connectSpeech } = await tsImport('../tests/support/speech.ts', import.meta.url);
    const { talk } = await tsImport(`${SPEECH}/talk.ts`, import.meta.url);
    await connectSpeech(stateDir, { answers: talk(), words: true }, SPEECH_PORT);
  }
  return {
    ...{ BRENVIK_DEV: '1', BRENVIK_PROFILE: 'chat-agent', BRENVIK_STATE_DIR: stateDir },
    BRENVIK_SPEECH_URL: `http://127.0.0.1:${SPEECH_PORT}`,
  };
}
