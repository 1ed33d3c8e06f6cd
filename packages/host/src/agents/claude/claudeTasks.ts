import type { PlanStep } from '@brenvik/shared-types';
import { type Message, recordOf } from '../program/startProgram';
import { taskStatus } from '../told';

/** The program tells single changes to its list of tasks. Older versions tell the whole list. */
export function createClaudeTasks() {
  const tasks = new Map<string, PlanStep>();

  return {
    /** Answers the new list after a finished call of one of the task tools. */
    update(tool: string, input: Message, result: Message): readonly PlanStep[] | undefined {
      if (tool === 'TodoWrite' && Array.isArray(input.todos)) {
        tasks.clear();
        for (const [index, todo] of input.todos.map(recordOf).entries()) {
          const status = taskStatus(todo.status);
          tasks.set(String(index), { title: String(todo.content), status });
        }
      } else if (tool === 'TaskCreate') {
        const { id, subject } = recordOf(result.task);
        if (id === undefined) return undefined;
        tasks.set(String(id), { title: String(subject), status: 'pending' });
      } else if (tool === 'TaskUpdate') {
        const id = String(input.taskId);
        const task = tasks.get(id);
        if (input.status === 'deleted') tasks.delete(id);
        else if (task) {
          const title = typeof input.subject === 'string' ? input.subject : task.title;
          const status = input.status === undefined ? task.status : taskStatus(input.status);
          tasks.set(id, { ...task, title, status });
        }
      } else return undefined;
      return [...tasks.values()];
    },
  };
}
