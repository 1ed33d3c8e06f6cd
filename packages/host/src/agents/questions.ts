import type { AgentOrder } from './agentOrder';
import { type AgentAction, mayAct, type Verdict } from './mayAct';

/** The questions of a program that are not answered yet, by the program's own ids. */
export function createQuestions(order: AgentOrder) {
  const open = new Map<string, AbortController>();
  return {
    isWaiting: () => open.size > 0,
    /** Answers nothing when the program no longer wants to know. */
    async decide(
      id: string,
      action: AgentAction,
      tool: string,
      detail: string,
    ): Promise<Verdict | undefined> {
      const withdrawal = new AbortController();
      open.set(id, withdrawal);
      const { signal } = withdrawal;
      const verdict = await mayAct(order, action, { signal, tool, detail });
      open.delete(id);
      return signal.aborted ? undefined : verdict;
    },
    withdraw(id: string): void {
      open.get(id)?.abort();
      open.delete(id);
    },
    withdrawAll(): void {
      for (const withdrawal of open.values()) withdrawal.abort();
      open.clear();
    },
  };
}
