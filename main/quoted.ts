/** One word of a shell command, whatever the text holds. */
export const shellWord = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`;

/** A text as the macOS script runner reads it. */
export const appleScriptText = (text: string) =>
  `"${text.replaceAll('\\', '\\\\').replaceAll('"', '\\"')}"`;
