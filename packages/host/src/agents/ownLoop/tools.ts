/*
 * Describes the tools to a model as functions and runs the one that it calls. toolsFor lists the
 * built-in tools that the rights allow, followed by those of the order. runTool checks the same
 * rights again, since a model can name a tool that it was not offered, then parses the arguments
 * and hands on the output and the outcome. What is thrown on the way becomes an outcome with
 * isError.
 */
import { messageOf } from '@brenvik/shared-types';
import type { AgentOrder, AgentRights } from '../agentOrder';
import { callHostTool } from '../hostTools/callHostTool';
import type { Message } from '../program/startProgram';
import { commandTool } from './commandTool';
import { fileTools } from './fileTools';
import { type Tool, ToolError, type ToolRun } from './tool';

const TOOLS: Readonly<Record<string, Tool>> = { ...fileTools, Bash: commandTool };

/**
 * A missing read right counts as granted. An explicit false withdraws all built-in tools, Bash
 * included.
 */
const isOffered = (tool: Tool, may: AgentRights) => may.read !== false && tool.isOffered(may);

const describe = (
  name: string,
  description: string,
  properties: object,
  required: readonly string[],
) => ({
  type: 'function',
  function: { name, description, parameters: { type: 'object', properties, required } },
});
type OfferedTool = ReturnType<typeof describe>;

/** The tools as the interface describes them. */
export function toolsFor({ may, tools = [] }: AgentOrder): OfferedTool[] {
  const offered = Object.entries(TOOLS).filter(([, tool]) => isOffered(tool, may));
  const own = offered.map(([name, { description, input, required }]) => {
    const fields = Object.entries(input).map(([field, [type, meaning]]) => [
      field,
      { type, description: meaning },
    ]);
    return describe(name, description, Object.fromEntries(fields), required);
  });
  const others = tools.map(({ name, description, input, required = [] }) =>
    describe(name, description, input, required),
  );
  return [...own, ...others];
}

/** Runs a tool. What goes wrong is told to the model, which can then try something else. */
export async function* runTool(
  name: string,
  argumentText: string,
  order: AgentOrder,
  run: string,
): ToolRun {
  // Without hasOwn, a name such as "toString" would find what the object inherits.
  const tool = Object.hasOwn(TOOLS, name) ? TOOLS[name] : undefined;
  try {
    // A tool of the order wins over a built-in one of the same name, and isOffered is not asked
    // about it.
    const hostTool = order.tools?.find((one) => one.name === name);
    if (hostTool) return await callHostTool(hostTool, parseArguments(argumentText), order.signal);
    if (!tool || !isOffered(tool, order.may)) {
      const names = toolsFor(order).map((one) => one.function.name);
      const list = names.join(', ') || 'none';
      throw new ToolError(`There is no tool "${name}" here. The tools are: ${list}.`);
    }
    const work = tool.run(parseArguments(argumentText), order, run);
    // The await keeps a rejection inside this try, so that it still becomes an answer for the
    // model.
    return work instanceof Promise ? await work : yield* work;
  } catch (error) {
    return { text: messageOf(error), isError: true };
  }
}

function parseArguments(argumentText: string): Message {
  try {
    // Empty text counts as a call without arguments.
    const value: unknown = JSON.parse(argumentText || '{}');
    if (typeof value === 'object' && value !== null) return value as Message;
  } catch {
    // The answer below says so.
  }
  throw new ToolError('The arguments of this call are not a JSON object. Repeat the call.');
}
