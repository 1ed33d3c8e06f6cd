const plain = (text: string) => text.replace(/\s+/g, ' ').trim().toLowerCase();
const END = /[.!?…:;]$/;

/**
 * Whether the user has said exactly this: whole sentences or lines of a message. Half a sentence can mean the opposite:
 * "push on Fridays" of "Never push on Fridays".
 */
export function hasSaid(messages: readonly string[], text: string): boolean {
  const wanted = plain(text).replace(/[.!…]+$/, '');
  if (!wanted) return false;
  return messages.some((message) => {
    const lines = message.split(/\n+/).map(plain);
    return lines.some((line) => {
      for (let at = line.indexOf(wanted); at >= 0; at = line.indexOf(wanted, at + 1)) {
        const [before, after] = [line.slice(0, at).trim(), line.slice(at + wanted.length)];
        if ((!before || END.test(before)) && /^\s*([.!?…;]|$)/.test(after)) return true;
      }
      return false;
    });
  });
}
