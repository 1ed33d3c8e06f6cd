/** A key hint as it is shown to this person: "⇧⌘P", "esc". */
export const Keys = ({ children }: { children: string }) => <kbd>{children}</kbd>;
