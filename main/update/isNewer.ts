const VERSION = /^(\d+)\.(\d+)\.(\d+)$/;

/** Whether one version is newer than another. Anything that is no version is not. */
export function isNewer(version: string, than: string): boolean {
  const numbers = (text: string) => VERSION.exec(text)?.slice(1).map(Number);
  const [one, other] = [numbers(version), numbers(than)];
  if (!one || !other) return false;
  const at = one.findIndex((number, index) => number !== other[index]);
  return at >= 0 && Number(one[at]) > Number(other[at]);
}
