const ENTITY = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/gi;
const known = new Map<string, string>();

/** "&copy;" is "©". React writes texts as they are, so nobody else would do it. */
export const decodeEntities = (text: string): string =>
  text.includes('&') ? text.replace(ENTITY, decodeEntity) : text;

function decodeEntity(entity: string): string {
  const before = known.get(entity);
  if (before !== undefined) return before;
  // The browser has the list of names. Nothing but one entity gets here.
  const reader = document.createElement('textarea');
  reader.innerHTML = entity;
  known.set(entity, reader.value);
  return reader.value;
}
