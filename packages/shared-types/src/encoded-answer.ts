/**
 * An answer that is JSON already, in UTF-8. It passes every process on its way to the page as it is, and only the page
 * parses it. Large texts stay in the parts in which they were read, because each copy of them takes time.
 */
export class EncodedAnswer<Value = unknown> {
  /** Only for the compiler. */
  declare readonly value: Value;

  constructor(readonly parts: readonly Uint8Array[]) {}
}
