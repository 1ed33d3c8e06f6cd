import { messageOf } from '@brenvik/shared-types';

interface Call {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly deadline: NodeJS.Timeout;
}

/** The calls under way on one connection. Each ends once: by its answer, at its deadline, or with the connection. */
export class PendingCalls<Id> {
  private readonly calls = new Map<Id, Call>();

  /** If `send` throws, the call fails. */
  start(id: Id, deadlineMs: number, lateText: string, send: () => void): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const deadline = setTimeout(() => this.fail(id, lateText), deadlineMs);
      this.calls.set(id, { resolve, reject, deadline });
      try {
        send();
      } catch (error) {
        this.fail(id, messageOf(error));
      }
    });
  }

  answer(id: Id, result: unknown): void {
    this.take(id)?.resolve(result);
  }

  fail(id: Id, text: string): void {
    this.take(id)?.reject(new Error(text));
  }

  /** All but those that are sent again. */
  failAll(text: string, kept?: { has(id: Id): boolean }): void {
    for (const id of [...this.calls.keys()]) if (!kept?.has(id)) this.fail(id, text);
  }

  private take(id: Id): Call | undefined {
    const call = this.calls.get(id);
    this.calls.delete(id);
    clearTimeout(call?.deadline);
    return call;
  }
}
