/** On a drag: the id of a shell, or `NEW_ITEM_DRAG_ID`. */
export const TERMINAL_DRAG_MIME = 'application/x-brenvik-terminal';
/** What the sidebar's new button drags: it becomes a shell or a chat where it falls. */
export const NEW_ITEM_DRAG_ID = 'new';
