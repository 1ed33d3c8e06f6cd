import { messageOf } from '@brenvik/shared-types';
import type { AgentOrder, AgentRights } from '../agentOrder';
import type { Message } from '../program/startProgram';
import { commandTool } from './commandTool';
import { fileTools } from './fileTools';
import { type Tool, ToolError, type ToolRun } from './tool';

const TOOLS: Readonly<Record<string, Tool>> = { ...fileTools, Bash: commandTool };

/** The tools as the interface describes them. */
export function toolsFor(may: AgentRights): object[] {
  if (may.read === false) return [];
  const offered = Object.entries(TOOLS).filter(([, { isOffered }]) => isOffered(may));
  return offered.map(([name, { description, input, required }]) => {
    const fields = Object.entries(input).map(([field, [type, meaning]]) => [
      field,
      { type, description: meaning },
    ]);
    const parameters = { type: 'object', properties: Object.fromEntries(fields), required };
    return { type: 'function', function: { name, description, parameters } };
  });
}

/** Runs a tool. What goes wrong is told to the model, which can then try something else. */
export async function* runTool(
  name: string,
  argumentText: string,
  order: AgentOrder,
  run: string,
): ToolRun {
  const tool = Object.hasOwn(TOOLS, name) ? TOOLS[name] : undefined;
  try {
    if (!tool?.isOffered(order.may)) {
      const names = toolsFor(order.may).length > 0 ? Object.keys(TOOLS).join(', ') : 'none';
      throw new ToolError(`There is no tool "${name}" here. The tools are: ${names}.`);
    }
    const work = tool.run(parseArguments(argumentText), order, run);
    return work instanceof Promise ? await work : yield* work;
  } catch (error) {
    return { text: messageOf(error), isError: true };
  }
}

function parseArguments(argumentText: string): Message {
  try {
    const value: unknown = JSON.parse(argumentText || '{}');
    if (typeof value === 'object' && value !== null) return value as Message;
  } catch {
    // The answer below says so.
  }
  throw new ToolError('The arguments of this call are not a JSON object. Repeat the call.');
}
