/**
 * A value that both the runtime and its chat write. The runtime's own value holds until the chat gives another one: the
 * chat hears of it late.
 */
export function heldValue<Value>(read: () => Value | undefined) {
  let given = read();
  let value = given;
  return {
    get(): Value | undefined {
      const latest = read();
      if (latest !== given) value = latest;
      given = latest;
      return value;
    },
    set(next: Value): void {
      value = next;
    },
  };
}
