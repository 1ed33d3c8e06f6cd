/**
 * The frame page's connection to the desktop process. It runs in a worker, so that it works while the page waits for an
 * answer or unloads. The answer comes back through shared memory.
 */
export function syncWorker(): void {
  const scope = globalThis as unknown as {
    onmessage: (event: MessageEvent) => void;
    postMessage: (message: unknown) => void;
  };
  scope.onmessage = ({ data: { shared, address } }) => {
    // flags: 0 a part is there, 1 its length, 2 it is the last one
    const flags = new Int32Array(shared, 0, 3);
    const room = new Uint8Array(shared, 12);
    const waiting: string[] = [];
    let expected = 0;

    const socket = new WebSocket(address);
    socket.onopen = () => {
      for (const text of waiting.splice(0)) socket.send(text);
    };
    // The worker connects without the page.
    scope.postMessage('up');
    socket.onclose = () => scope.postMessage('down');
    socket.onmessage = ({ data }) => {
      if (data[0] === '~') {
        scope.postMessage(data.slice(1));
        return;
      }
      // An answer that comes too late must not be taken for the next one.
      if (!data.startsWith(`[${expected},`)) return;
      const bytes = new TextEncoder().encode(data);
      for (let at = 0; at < bytes.length; at += room.length) {
        const part = bytes.subarray(at, at + room.length);
        const isLast = at + room.length >= bytes.length;
        room.set(part);
        flags[1] = part.length;
        flags[2] = isLast ? 1 : 0;
        Atomics.store(flags, 0, 1);
        if (!isLast) Atomics.wait(flags, 0, 1, 5000);
      }
    };
    scope.onmessage = ({ data: { id, text } }) => {
      if (id) expected = id;
      if (socket.readyState === 1) socket.send(text);
      else waiting.push(text);
    };
  };
}
