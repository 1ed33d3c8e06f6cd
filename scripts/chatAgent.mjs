import { homedir } from 'node:os';
import { join } from 'node:path';

const OPTION = '--chat-agent';

/**
 * With this option the app starts with a scripted model that works in chats, in a profile of its own. Answers the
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
  if (!(await agent.hasChatAgent(stateDir))) await agent.connectChatAgent(stateDir);
  return { BRENVIK_DEV: '1', BRENVIK_PROFILE: 'chat-agent', BRENVIK_STATE_DIR: stateDir };
}
